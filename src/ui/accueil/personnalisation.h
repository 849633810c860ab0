#pragma once
// The windows where a station chooses what its toolbar and sidebar show, and in which order. What the user at work may
// not open is left out of them, and stays as it is for the other users of the station.

class MainFrame;

void personnaliser_barre(MainFrame& fenetre);
void personnaliser_laterale(MainFrame& fenetre);

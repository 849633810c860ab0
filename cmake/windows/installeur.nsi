; The installer for Windows. outils/windows compiles it:
;   makensis -DVERSION=1.0.0 -DPROGRAMMES=FOLDER -DLICENCES=FOLDER -DSORTIE=Vernalis-1.0.0-setup.exe installeur.nsi
;
; It installs for all users of the computer, or for one without administrator's rights, and leaves its answers in
; config\installation.ini, which the first start reads. Without windows:
;   Vernalis-1.0.0-setup.exe /S [/AllUsers | /CurrentUser] [/langue=en] [/D=C:\Folder]
;     [/type=RESEAU] [/moteur=FIREBIRD] [/poste=CLIENT /hote=SERVER /port=3050 /base=vernalis.fdb]

Target amd64-unicode
Unicode true
SetCompressor /SOLID lzma
SetCompressorDictSize 64  ; what two programs have in common is there once
Name "Vernalis"
OutFile "${SORTIE}"
BrandingText "Vernalis ${VERSION}"
ManifestDPIAware true

!define MULTIUSER_EXECUTIONLEVEL Highest
!define MULTIUSER_MUI
!define MULTIUSER_USE_PROGRAMFILES64
!define MULTIUSER_INSTALLMODE_COMMANDLINE
!define MULTIUSER_INSTALLMODE_INSTDIR "Vernalis"
!define DESINSTALLATION "Software\Microsoft\Windows\CurrentVersion\Uninstall\Vernalis"
!define MULTIUSER_INSTALLMODE_INSTDIR_REGISTRY_KEY "${DESINSTALLATION}"
!define MULTIUSER_INSTALLMODE_INSTDIR_REGISTRY_VALUENAME "InstallLocation"
!define MULTIUSER_INSTALLMODE_DEFAULT_REGISTRY_KEY "${DESINSTALLATION}"
!define MULTIUSER_INSTALLMODE_DEFAULT_REGISTRY_VALUENAME "InstallLocation"
!include MultiUser.nsh
!include MUI2.nsh
!include FileFunc.nsh
!include LogicLib.nsh
!include nsDialogs.nsh

!define MUI_ICON "..\..\assets\icones\Vernalis.ico"
!define MUI_UNICON "..\..\assets\icones\Vernalis.ico"
!define MUI_WELCOMEFINISHPAGE_BITMAP "installeur.bmp"
!define MUI_ABORTWARNING
!define MUI_LANGDLL_WINDOWTITLE "Vernalis"  ; asked before the language is known
!define MUI_LANGDLL_INFO "Choisissez votre langue$\r$\nChoose your language"

!insertmacro MULTIUSER_PAGE_INSTALLMODE
!insertmacro MUI_PAGE_DIRECTORY
Page custom montrer_usage lire_usage
!insertmacro MUI_PAGE_INSTFILES
!define MUI_FINISHPAGE_RUN
!define MUI_FINISHPAGE_RUN_FUNCTION ouvrir
!define MUI_FINISHPAGE_RUN_TEXT $(OUVRIR)
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!insertmacro MUI_LANGUAGE French
!insertmacro MUI_LANGUAGE English
!insertmacro MUI_RESERVEFILE_LANGDLL

LangString CODE_LANGUE ${LANG_FRENCH} "fr"
LangString CODE_LANGUE ${LANG_ENGLISH} "en"
LangString OUVRIR ${LANG_FRENCH} "Ouvrir Vernalis"
LangString OUVRIR ${LANG_ENGLISH} "Open Vernalis"
LangString USAGE ${LANG_FRENCH} "Où seront les données ?"
LangString USAGE ${LANG_ENGLISH} "Where will the data be?"
LangString USAGE_DETAIL ${LANG_FRENCH} "Vernalis en tiendra compte à sa première ouverture. Vous pourrez en changer."
LangString USAGE_DETAIL ${LANG_ENGLISH} "Vernalis goes by this when it first opens. You can change it later."
LangString SEUL ${LANG_FRENCH} "Sur cet ordinateur, dans un simple fichier (conseillé)"
LangString SEUL ${LANG_ENGLISH} "On this computer, in a simple file (recommended)"
LangString SEUL_FIREBIRD ${LANG_FRENCH} "Sur cet ordinateur, dans une base Firebird"
LangString SEUL_FIREBIRD ${LANG_ENGLISH} "On this computer, in a Firebird database"
LangString SERVEUR ${LANG_FRENCH} "En réseau : cet ordinateur garde les données des autres postes"
LangString SERVEUR ${LANG_ENGLISH} "On a network: this computer keeps the data of the other stations"
LangString CLIENT ${LANG_FRENCH} "En réseau : les données sont sur un autre ordinateur"
LangString CLIENT ${LANG_ENGLISH} "On a network: the data are on another computer"
LangString HOTE ${LANG_FRENCH} "Nom ou adresse du serveur"
LangString HOTE ${LANG_ENGLISH} "Name or address of the server"
LangString PORT ${LANG_FRENCH} "Port"
LangString PORT ${LANG_ENGLISH} "Port"
LangString BASE ${LANG_FRENCH} "Base (si vous la connaissez)"
LangString BASE ${LANG_ENGLISH} "Database (if you know it)"
LangString HOTE_VIDE ${LANG_FRENCH} "Indiquez le nom ou l'adresse du serveur."
LangString HOTE_VIDE ${LANG_ENGLISH} "Enter the name or the address of the server."
LangString FIREBIRD ${LANG_FRENCH} "Firebird 5 n'est pas installé sur cet ordinateur, et n'est pas livré avec Vernalis.$\r$\n$\r$\nPlacez son programme d'installation, Firebird-5…-windows-x64.exe, dans ce dossier : il sera ouvert à la fin de l'installation.$\r$\n$EXEDIR$\r$\n$\r$\nVous pouvez aussi continuer, et l'installer plus tard."
LangString FIREBIRD ${LANG_ENGLISH} "Firebird 5 is not installed on this computer, and does not come with Vernalis.$\r$\n$\r$\nPut its installer, Firebird-5…-windows-x64.exe, into this folder: it will be opened at the end of the installation.$\r$\n$EXEDIR$\r$\n$\r$\nYou can also go on, and install it later."
LangString EN_SERVICE ${LANG_FRENCH} "Vernalis ou Caldor est ouvert. Fermez-le, puis réessayez."
LangString EN_SERVICE ${LANG_ENGLISH} "Vernalis or Caldor is open. Close it, then try again."
LangString DONNEES_GARDEES ${LANG_FRENCH} "Vernalis est désinstallé. Les données de l'entreprise sont restées dans :"
LangString DONNEES_GARDEES ${LANG_ENGLISH} "Vernalis is uninstalled. The company's data stay in:"

VIAddVersionKey /LANG=${LANG_FRENCH} "ProductName" "Vernalis"
VIAddVersionKey /LANG=${LANG_FRENCH} "FileDescription" "Installation de Vernalis"
VIAddVersionKey /LANG=${LANG_FRENCH} "FileVersion" "${VERSION}"
VIAddVersionKey /LANG=${LANG_FRENCH} "ProductVersion" "${VERSION}"
VIAddVersionKey /LANG=${LANG_FRENCH} "LegalCopyright" ""
VIProductVersion "${VERSION_WINDOWS}"

; What installation.ini will say, and the widgets that ask for it.
Var type
Var moteur
Var poste
Var hote
Var port
Var base
Var choix_seul
Var choix_firebird
Var choix_serveur
Var choix_client
Var champ_hote
Var champ_port
Var champ_base

!macro lire_option NOM VARIABLE DEFAUT
  ${GetOptions} $R0 "/${NOM}=" ${VARIABLE}
  ${If} ${Errors}
    StrCpy ${VARIABLE} "${DEFAUT}"
  ${EndIf}
!macroend

Function .onInit
  ${GetParameters} $R0
  !insertmacro lire_option "langue" $R1 ""
  ${If} $R1 == "en"
    StrCpy $LANGUAGE ${LANG_ENGLISH}
  ${ElseIf} $R1 == "fr"
    StrCpy $LANGUAGE ${LANG_FRENCH}
  ${Else}
    !insertmacro MUI_LANGDLL_DISPLAY
  ${EndIf}
  !insertmacro lire_option "type" $type "MONOPOSTE"
  !insertmacro lire_option "moteur" $moteur "SQLITE"
  !insertmacro lire_option "poste" $poste ""
  !insertmacro lire_option "hote" $hote ""
  !insertmacro lire_option "port" $port "3050"
  !insertmacro lire_option "base" $base ""
  !insertmacro MULTIUSER_INIT
FunctionEnd

; ---- Where the data will be. An installation that replaces another one doesn't ask again.

Function montrer_usage
  ${If} ${FileExists} "$INSTDIR\config\installation.ini"
    Abort
  ${EndIf}
  !insertmacro MUI_HEADER_TEXT $(USAGE) $(USAGE_DETAIL)
  nsDialogs::Create 1018
  Pop $0
  ${NSD_CreateRadioButton} 0 0u 100% 12u $(SEUL)
  Pop $choix_seul
  ${NSD_CreateRadioButton} 0 16u 100% 12u $(SEUL_FIREBIRD)
  Pop $choix_firebird
  ${NSD_CreateRadioButton} 0 32u 100% 12u $(SERVEUR)
  Pop $choix_serveur
  ${NSD_CreateRadioButton} 0 48u 100% 12u $(CLIENT)
  Pop $choix_client
  ${NSD_CreateLabel} 12u 68u 130u 10u $(HOTE)
  Pop $0
  ${NSD_CreateText} 12u 79u 130u 13u $hote
  Pop $champ_hote
  ${NSD_CreateLabel} 150u 68u 40u 10u $(PORT)
  Pop $0
  ${NSD_CreateNumber} 150u 79u 40u 13u $port
  Pop $champ_port
  ${NSD_CreateLabel} 12u 98u 178u 10u $(BASE)
  Pop $0
  ${NSD_CreateText} 12u 109u 178u 13u $base
  Pop $champ_base
  ${If} $poste == "CLIENT"
    ${NSD_Check} $choix_client
  ${ElseIf} $type == "RESEAU"
    ${NSD_Check} $choix_serveur
  ${ElseIf} $moteur == "FIREBIRD"
    ${NSD_Check} $choix_firebird
  ${Else}
    ${NSD_Check} $choix_seul
  ${EndIf}
  ${For} $1 1 4
    ${Select} $1
      ${Case} 1
        StrCpy $0 $choix_seul
      ${Case} 2
        StrCpy $0 $choix_firebird
      ${Case} 3
        StrCpy $0 $choix_serveur
      ${Case} 4
        StrCpy $0 $choix_client
    ${EndSelect}
    ${NSD_OnClick} $0 ouvrir_les_champs
  ${Next}
  Push 0
  Call ouvrir_les_champs
  nsDialogs::Show
FunctionEnd

; The server is asked for by who joins one.
Function ouvrir_les_champs
  Pop $0
  ${NSD_GetState} $choix_client $0
  EnableWindow $champ_hote $0
  EnableWindow $champ_port $0
  EnableWindow $champ_base $0
FunctionEnd

Function lire_usage
  StrCpy $type "MONOPOSTE"
  StrCpy $moteur "FIREBIRD"
  StrCpy $poste ""
  ${NSD_GetState} $choix_seul $0
  ${If} $0 == ${BST_CHECKED}
    StrCpy $moteur "SQLITE"
  ${EndIf}
  ${NSD_GetState} $choix_serveur $0
  ${If} $0 == ${BST_CHECKED}
    StrCpy $type "RESEAU"
    StrCpy $poste "SERVEUR"
  ${EndIf}
  ${NSD_GetState} $choix_client $0
  ${If} $0 == ${BST_CHECKED}
    StrCpy $type "RESEAU"
    StrCpy $poste "CLIENT"
    ${NSD_GetText} $champ_hote $hote
    ${NSD_GetText} $champ_port $port
    ${NSD_GetText} $champ_base $base
    ${If} $hote == ""
      MessageBox MB_ICONEXCLAMATION $(HOTE_VIDE)
      Abort
    ${EndIf}
  ${EndIf}
  Call chercher_firebird
  ${If} $moteur == "FIREBIRD"
  ${AndIf} $0 == ""
    MessageBox MB_ICONINFORMATION $(FIREBIRD)
  ${EndIf}
FunctionEnd

; $0: the installed Firebird, or its installer beside this one; empty for neither. $1: the first of these alone.
Function chercher_firebird
  StrCpy $1 ""
  FindFirst $2 $0 "$PROGRAMFILES64\Firebird\*"
  ${DoWhile} $0 != ""
    ${If} ${FileExists} "$PROGRAMFILES64\Firebird\$0\fbclient.dll"
      StrCpy $1 "$PROGRAMFILES64\Firebird\$0"
    ${EndIf}
    FindNext $2 $0
  ${Loop}
  FindClose $2
  StrCpy $0 $1
  ${If} $0 == ""
    FindFirst $2 $0 "$EXEDIR\Firebird-5*-windows-x64.exe"
    FindClose $2
  ${EndIf}
FunctionEnd

; ---- Installation

; ecrire TEXT: a line of the open file $9, in UTF-8, which the program reads.
!macro ecrire TEXTE
  StrCpy $0 "${TEXTE}$\r$\n"
  System::Call 'kernel32::WideCharToMultiByte(i 65001, i 0, w r0, i -1, p 0, i 0, p 0, p 0) i .r1'
  System::Alloc $1
  Pop $2
  System::Call 'kernel32::WideCharToMultiByte(i 65001, i 0, w r0, i -1, p r2, i r1, p 0, p 0)'
  IntOp $1 $1 - 1
  System::Call 'kernel32::WriteFile(p $9, p r2, i r1, *i .r3, p 0)'
  System::Free $2
!macroend

; A program that runs can be moved to another name, not replaced: it goes on from there.
!macro poser NOM
  Delete "$INSTDIR\${NOM}.ancien"
  Rename "$INSTDIR\${NOM}" "$INSTDIR\${NOM}.ancien"
  File "${PROGRAMMES}/${NOM}"
  Delete "$INSTDIR\${NOM}.ancien"
!macroend

Section
  SetOutPath "$INSTDIR"
  !insertmacro poser vernalis.exe
  !insertmacro poser caldor.exe
  !insertmacro poser passerelle.exe
  SetOutPath "$INSTDIR\licences"
  File "${LICENCES}/*.txt"
  File "/oname=LISEZ-MOI.txt" "licences.txt"
  SetOutPath "$INSTDIR"

  ${IfNot} ${FileExists} "$INSTDIR\config\installation.ini"
    Call retenir
  ${EndIf}

  CreateShortCut "$SMPROGRAMS\Vernalis.lnk" "$INSTDIR\vernalis.exe"
  CreateShortCut "$SMPROGRAMS\Caldor.lnk" "$INSTDIR\caldor.exe"
  CreateShortCut "$DESKTOP\Vernalis.lnk" "$INSTDIR\vernalis.exe"

  WriteUninstaller "$INSTDIR\desinstaller.exe"
  WriteRegStr SHCTX "${DESINSTALLATION}" "DisplayName" "Vernalis"
  WriteRegStr SHCTX "${DESINSTALLATION}" "DisplayVersion" "${VERSION}"
  WriteRegStr SHCTX "${DESINSTALLATION}" "DisplayIcon" "$INSTDIR\vernalis.exe"
  WriteRegStr SHCTX "${DESINSTALLATION}" "InstallLocation" "$INSTDIR"
  WriteRegStr SHCTX "${DESINSTALLATION}" "UninstallString" '"$INSTDIR\desinstaller.exe" /$MultiUser.InstallMode'
  WriteRegStr SHCTX "${DESINSTALLATION}" "QuietUninstallString" '"$INSTDIR\desinstaller.exe" /$MultiUser.InstallMode /S'
  WriteRegDWORD SHCTX "${DESINSTALLATION}" "NoModify" 1
  WriteRegDWORD SHCTX "${DESINSTALLATION}" "NoRepair" 1
  ${GetSize} "$INSTDIR" "/M=*.exe /S=0K /G=0" $0 $1 $2
  WriteRegDWORD SHCTX "${DESINSTALLATION}" "EstimatedSize" $0
SectionEnd

Function retenir
  ${If} $type == "RESEAU"
    StrCpy $moteur "FIREBIRD"
  ${EndIf}
  StrCpy $4 ""  ; what is known of the server of this computer
  ${If} $moteur == "FIREBIRD"
    Call chercher_firebird
    ${If} $1 == ""
    ${AndIf} $0 != ""
    ${AndIfNot} ${Silent}
      ExecWait '"$EXEDIR\$0"'
      Call chercher_firebird
    ${EndIf}
    ${If} $poste == "SERVEUR"
    ${AndIf} $1 != ""
      StrCpy $4 "EXISTANT"
    ${EndIf}
  ${EndIf}
  CreateDirectory "$INSTDIR\config"
  FileOpen $9 "$INSTDIR\config\installation.ini" w
  !insertmacro ecrire "[installation]"
  !insertmacro ecrire "type = $type"
  !insertmacro ecrire "moteur = $moteur"
  !insertmacro ecrire "poste = $poste"
  !insertmacro ecrire "hote = $hote"
  !insertmacro ecrire "port = $port"
  !insertmacro ecrire "base = $base"
  !insertmacro ecrire "langue = $(CODE_LANGUE)"
  !insertmacro ecrire "serveur_firebird = $4"
  FileClose $9
FunctionEnd

; By the desktop, and so without the rights that only the installation needed.
Function ouvrir
  Exec '"$WINDIR\explorer.exe" "$INSTDIR\vernalis.exe"'
FunctionEnd

; ---- Uninstallation: the program goes, what people made with it stays.

Function un.onInit
  !insertmacro MULTIUSER_UNINIT
  ReadINIStr $0 "$INSTDIR\config\installation.ini" "installation" "langue"
  StrCpy $LANGUAGE ${LANG_FRENCH}
  ${If} $0 == "en"
    StrCpy $LANGUAGE ${LANG_ENGLISH}
  ${EndIf}
FunctionEnd

Section Uninstall
  ${For} $1 1 3
    ${Select} $1
      ${Case} 1
        StrCpy $0 "vernalis.exe"
      ${Case} 2
        StrCpy $0 "caldor.exe"
      ${Case} 3
        StrCpy $0 "passerelle.exe"
    ${EndSelect}
    ${Do}
      ClearErrors
      Delete "$INSTDIR\$0"
      ${IfNot} ${Errors}
        ${ExitDo}
      ${EndIf}
      MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION $(EN_SERVICE) /SD IDCANCEL IDRETRY +2
      Abort
    ${Loop}
    Delete "$INSTDIR\$0.ancien"
    Delete "$INSTDIR\$0.nouveau"
  ${Next}
  Delete "$INSTDIR\licences\*.txt"
  RMDir "$INSTDIR\licences"
  Delete "$INSTDIR\desinstaller.exe"
  Delete "$SMPROGRAMS\Vernalis.lnk"
  Delete "$SMPROGRAMS\Caldor.lnk"
  Delete "$DESKTOP\Vernalis.lnk"
  DeleteRegKey SHCTX "${DESINSTALLATION}"
  SetShellVarContext current  ; what follows is in the profile, whoever the program was for
  RMDir /r "$LOCALAPPDATA\Vernalis\ressources"  ; what the programs had unpacked
  ReadRegStr $0 HKCU "Software\Classes\.vnl" ""
  ${If} $0 == "Vernalis.Fichier"
    DeleteRegKey HKCU "Software\Classes\.vnl"
    DeleteRegKey HKCU "Software\Classes\Vernalis.Fichier"
  ${EndIf}

  ${IfNot} ${FileExists} "$INSTDIR\data\*"
    Delete "$INSTDIR\config\installation.ini"
    RMDir "$INSTDIR\config"
  ${EndIf}
  SetOutPath "$TEMP"
  RMDir "$INSTDIR"  ; unless something is left in it
  ${If} ${FileExists} "$INSTDIR\data\*"
    MessageBox MB_ICONINFORMATION "$(DONNEES_GARDEES)$\r$\n$INSTDIR" /SD IDOK
  ${ElseIf} ${FileExists} "$LOCALAPPDATA\Vernalis\data\*"
    MessageBox MB_ICONINFORMATION "$(DONNEES_GARDEES)$\r$\n$LOCALAPPDATA\Vernalis" /SD IDOK
  ${EndIf}
SectionEnd

; The installer for Windows. outils/windows compiles it:
;   makensis -DVERSION=1.0.0 -DEDITEUR=NAME -DPROGRAMMES=FOLDER -DDICTIONNAIRE=72 -DLICENCES=FOLDER -DSORTIE=Vernalis-1.0.0-setup.exe installeur.nsi
;
; It installs for all users of the computer, or for one without administrator's rights, and leaves its answers in
; config\installation.ini, which the first start reads. What is installed already is brought up to date where it is, and asks nothing:
; a second Vernalis would know nothing of the company. Without windows:
;   Vernalis-1.0.0-setup.exe /S [/AllUsers | /CurrentUser] [/langue=en] [/D=C:\Folder]
;     [/type=RESEAU] [/moteur=FIREBIRD] [/poste=CLIENT /hote=SERVER /port=3050 /base=vernalis.fdb]
; gives 0 when all programs have been replaced, and 3 when those there are newer: they stay.

Target amd64-unicode
Unicode true
SetCompressor /SOLID lzma
SetCompressorDictSize ${DICTIONNAIRE}  ; megabytes, more than a program has: what two of them have in common is there once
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
!include WordFunc.nsh
!include nsDialogs.nsh

!define MUI_ICON "..\..\assets\icones\Vernalis.ico"
!define MUI_UNICON "..\..\assets\icones\Vernalis.ico"
!define MUI_WELCOMEFINISHPAGE_BITMAP "installeur.bmp"
!define MUI_ABORTWARNING
!define MUI_LANGDLL_WINDOWTITLE "Vernalis"  ; asked before the language is known
!define MUI_LANGDLL_INFO "Choisissez votre langue$\r$\nChoose your language"

!define MUI_PAGE_CUSTOMFUNCTION_PRE sauf_si_installe
!insertmacro MULTIUSER_PAGE_INSTALLMODE
!define MUI_PAGE_CUSTOMFUNCTION_PRE sauf_si_installe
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
LangString PAR_L_ADMINISTRATEUR ${LANG_FRENCH} "Vernalis est installé pour tous les utilisateurs de cet ordinateur, dans :$\r$\n$0$\r$\n$\r$\nPour le mettre à jour, ouvrez ce programme en tant qu'administrateur."
LangString PAR_L_ADMINISTRATEUR ${LANG_ENGLISH} "Vernalis is installed for all users of this computer, in:$\r$\n$0$\r$\n$\r$\nTo update it, run this program as an administrator."
LangString NON_REMPLACE ${LANG_FRENCH} "$0 n'a pas pu être remplacé. Fermez Vernalis et Caldor, puis recommencez."
LangString NON_REMPLACE ${LANG_ENGLISH} "$0 could not be replaced. Close Vernalis and Caldor, then try again."
LangString PLUS_RECENT ${LANG_FRENCH} "Vernalis $0 est déjà installé ici. Ce programme d'installation apporte la version ${VERSION}, plus ancienne, qui ne saura peut-être plus ouvrir votre entreprise.$\r$\n$\r$\nRemplacer quand même la version $0 par l'ancienne ?"
LangString PLUS_RECENT ${LANG_ENGLISH} "Vernalis $0 is already installed here. This installer brings version ${VERSION}, an older one, which may no longer be able to open your company.$\r$\n$\r$\nReplace version $0 by the older one all the same?"
LangString EN_SERVICE ${LANG_FRENCH} "Vernalis ou Caldor est ouvert. Fermez-le, puis réessayez."
LangString EN_SERVICE ${LANG_ENGLISH} "Vernalis or Caldor is open. Close it, then try again."
LangString DONNEES_GARDEES ${LANG_FRENCH} "Vernalis est désinstallé. Les données de l'entreprise sont restées :"
LangString DONNEES_GARDEES ${LANG_ENGLISH} "Vernalis is uninstalled. The company's data stay:"

VIAddVersionKey /LANG=${LANG_FRENCH} "ProductName" "Vernalis"
VIAddVersionKey /LANG=${LANG_FRENCH} "CompanyName" "${EDITEUR}"
VIAddVersionKey /LANG=${LANG_FRENCH} "FileDescription" "Installation de Vernalis"
VIAddVersionKey /LANG=${LANG_FRENCH} "FileVersion" "${VERSION}"
VIAddVersionKey /LANG=${LANG_FRENCH} "ProductVersion" "${VERSION}"
VIAddVersionKey /LANG=${LANG_FRENCH} "LegalCopyright" "${EDITEUR}"
VIProductVersion "${VERSION_WINDOWS}"

; What installation.ini will say, and the widgets that ask for it.
Var type
Var moteur
Var poste
Var hote
Var port
Var base
Var installe  ; the folder where Vernalis is already; empty for none
Var demande  ; the one that /D names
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
  StrCpy $demande $INSTDIR  ; which is empty otherwise, and forgotten below
  ${GetParameters} $R0
  Call chercher_installe
  !insertmacro lire_option "langue" $R1 ""
  ${If} $R1 == ""
  ${AndIf} $installe != ""
    ReadINIStr $R1 "$installe\config\installation.ini" "installation" "langue"
  ${EndIf}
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
  ${If} $demande != ""
    StrCpy $INSTDIR $demande
  ${EndIf}
  ${If} $installe == ""
    Return
  ${EndIf}
  ReadRegStr $0 HKCU "${DESINSTALLATION}" "InstallLocation"
  ${If} $0 == $installe
    Call MultiUser.InstallMode.CurrentUser
  ${ElseIf} $MultiUser.Privileges == "Admin"
  ${OrIf} $MultiUser.Privileges == "Power"
    Call MultiUser.InstallMode.AllUsers
  ${Else}
    StrCpy $0 $installe
    MessageBox MB_ICONEXCLAMATION $(PAR_L_ADMINISTRATEUR) /SD IDOK
    SetErrorLevel 5
    Quit
  ${EndIf}
  StrCpy $INSTDIR $installe
FunctionEnd

; The user's own comes first: his company lies with it. Who names a folder wants another one.
Function chercher_installe
  StrCpy $installe ""
  ${If} $demande != ""
    Return
  ${EndIf}
  ReadRegStr $installe HKCU "${DESINSTALLATION}" "InstallLocation"
  ${IfNot} ${FileExists} "$installe\vernalis.exe"
    ReadRegStr $installe HKLM "${DESINSTALLATION}" "InstallLocation"
  ${EndIf}
  ${IfNot} ${FileExists} "$installe\vernalis.exe"
    StrCpy $installe ""
  ${EndIf}
FunctionEnd

Function sauf_si_installe
  ${If} $installe != ""
    Abort
  ${EndIf}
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
  GetDlgItem $0 $HWNDPARENT 1
  SendMessage $0 ${WM_SETTEXT} 0 "STR:$(^InstallBtn)"  ; which it does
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
    MessageBox MB_OKCANCEL|MB_ICONINFORMATION $(FIREBIRD) IDOK +2
    Abort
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

; A program that runs can be moved to another name, not replaced: it goes on from there, as those of before may do still.
!macro poser NOM
  StrCpy $0 "${NOM}"
  Call ecarter
  SetOverwrite try
  ClearErrors
  File "${PROGRAMMES}/${NOM}"
  ${If} ${Errors}
    Rename "$INSTDIR\$0.ancien" "$INSTDIR\$0"
    MessageBox MB_ICONSTOP $(NON_REMPLACE) /SD IDOK
    SetErrorLevel 2
    Abort
  ${EndIf}
  SetOverwrite on
  Delete "$INSTDIR\$0.ancien"
!macroend

Function ecarter  ; $0
  Delete "$INSTDIR\$0.ancien"
  ${If} ${FileExists} "$INSTDIR\$0.ancien"
    ${For} $1 1 99
      Delete "$INSTDIR\$0.ancien.$1"
      ${IfNot} ${FileExists} "$INSTDIR\$0.ancien.$1"
        Rename "$INSTDIR\$0.ancien" "$INSTDIR\$0.ancien.$1"
        ${ExitFor}
      ${EndIf}
    ${Next}
  ${EndIf}
  Rename "$INSTDIR\$0" "$INSTDIR\$0.ancien"
FunctionEnd

; Phones reach the gateway, and stations wake one another, without a question that a cashier can't answer.
!macro pare_feu NOM
  nsExec::Exec 'netsh advfirewall firewall add rule name="Vernalis" dir=in action=allow program="$INSTDIR\${NOM}"'
  Pop $0
!macroend

; A former version doesn't open the bases on which a newer one has worked.
Function garder_le_plus_recent
  ClearErrors
  GetDLLVersion "$INSTDIR\vernalis.exe" $R0 $R1
  ${If} ${Errors}
    Return
  ${EndIf}
  IntOp $1 $R0 >> 16
  IntOp $1 $1 & 0xFFFF
  IntOp $2 $R0 & 0xFFFF
  IntOp $3 $R1 >> 16
  IntOp $3 $3 & 0xFFFF
  IntOp $4 $R1 & 0xFFFF
  ${VersionCompare} "$1.$2.$3.$4" "${VERSION_WINDOWS}" $5
  ${If} $5 != 1
    Return
  ${EndIf}
  StrCpy $0 "$1.$2.$3"
  ${If} $4 != 0
    StrCpy $0 "$0.$4"
  ${EndIf}
  MessageBox MB_YESNO|MB_ICONEXCLAMATION|MB_DEFBUTTON2 $(PLUS_RECENT) /SD IDNO IDYES +3
  SetErrorLevel 3
  Quit
FunctionEnd

Section
  Call garder_le_plus_recent
  SetOutPath "$INSTDIR"
  !insertmacro poser vernalis.exe
  !insertmacro poser caldor.exe
  !insertmacro poser passerelle.exe
  ${If} $MultiUser.InstallMode == "AllUsers"
    nsExec::Exec 'netsh advfirewall firewall delete rule name="Vernalis"'
    Pop $0
    !insertmacro pare_feu vernalis.exe
    !insertmacro pare_feu caldor.exe
    !insertmacro pare_feu passerelle.exe
  ${EndIf}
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
  WriteRegStr SHCTX "${DESINSTALLATION}" "Publisher" "${EDITEUR}"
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

; $1: what still runs here, or went on from another name after an update; empty for nothing.
Function un.en_service
  StrCpy $1 ""
  FindFirst $2 $3 "$INSTDIR\*.exe*"
  ${DoWhile} $3 != ""
    StrCpy $5 $3 4
    ${If} $5 == "vern"
    ${OrIf} $5 == "cald"
    ${OrIf} $5 == "pass"
      ClearErrors
      FileOpen $4 "$INSTDIR\$3" a
      ${If} ${Errors}
        StrCpy $1 $3
      ${Else}
        FileClose $4
      ${EndIf}
    ${EndIf}
    FindNext $2 $3
  ${Loop}
  FindClose $2
FunctionEnd

; $0: a line for the base that a product of this user works on, as it names it in UTF-8.
!macro dire_la_base DOSSIER
  System::Alloc 2048
  Pop $2
  System::Call 'kernel32::GetPrivateProfileStringA(m "database", m "database", m "", p r2, i 1000, m "${DOSSIER}\config\db.config") i .r3'
  ${If} $3 > 0
    System::Call 'kernel32::MultiByteToWideChar(i 65001, i 0, p r2, i -1, w .r4, i 1000)'
    ${If} $1 != $4
      StrCpy $0 "$0$\r$\n$4"
      StrCpy $1 $4
    ${EndIf}
  ${EndIf}
  System::Free $2
!macroend

Section Uninstall
  ${Do}
    Call un.en_service
    ${If} $1 == ""
      ${ExitDo}
    ${EndIf}
    MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION $(EN_SERVICE) /SD IDCANCEL IDRETRY +3
    SetErrorLevel 2
    Abort
  ${Loop}
  Delete "$INSTDIR\vernalis.exe*"
  Delete "$INSTDIR\caldor.exe*"
  Delete "$INSTDIR\passerelle.exe*"
  nsExec::Exec 'netsh advfirewall firewall delete rule name="Vernalis"'
  Pop $0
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
  StrCpy $0 ""
  StrCpy $1 ""
  !insertmacro dire_la_base "$LOCALAPPDATA\Vernalis"
  !insertmacro dire_la_base "$LOCALAPPDATA\Caldor"
  !insertmacro dire_la_base "$INSTDIR"
  SetOutPath "$TEMP"
  RMDir "$INSTDIR"  ; unless something is left in it
  ${If} $0 != ""
    MessageBox MB_ICONINFORMATION "$(DONNEES_GARDEES)$\r$\n$0" /SD IDOK
  ${EndIf}
SectionEnd

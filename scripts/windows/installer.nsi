; Installs the application for the user who starts it, or brings his installed one up to date. `scripts/package.mjs`
; builds it with NAME, VERSION, the FOLDER to install and the installer's OUTPUT.
Unicode true
Target amd64-unicode
RequestExecutionLevel user
ManifestDPIAware true
XPStyle on
!ifdef UNCOMPRESSED
  SetCompress off
!else
  SetCompressor /SOLID lzma
!endif
!include LogicLib.nsh
!include WinVer.nsh

Name "${NAME}"
OutFile "${OUTPUT}"
Icon telvara.ico
UninstallIcon telvara.ico
BrandingText "${NAME} ${VERSION}"
LoadLanguageFile "${NSISDIR}\Contrib\Language files\Italian.nlf"
VIProductVersion "${VERSION}.0"
VIAddVersionKey /LANG=${LANG_ITALIAN} ProductName "${NAME}"
VIAddVersionKey /LANG=${LANG_ITALIAN} FileDescription "Installazione di ${NAME}"
VIAddVersionKey /LANG=${LANG_ITALIAN} FileVersion "${VERSION}"
VIAddVersionKey /LANG=${LANG_ITALIAN} LegalCopyright "Telvara"

!define REGISTRY "Software\Microsoft\Windows\CurrentVersion\Uninstall\${NAME}"
!define EXECUTABLE "$INSTDIR\${NAME}.exe"

AutoCloseWindow true
ShowInstDetails nevershow
ShowUninstDetails nevershow
UninstallText "${NAME} viene tolta da questo computer. I dati e le impostazioni restano."
Page instfiles
UninstPage uninstConfirm
UninstPage instfiles

; The folder is ours alone, so that it can be replaced and removed as a whole.
!macro useOwnFolder
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\${NAME}"
!macroend

; Renames a folder with the program once nobody uses it: an application that starts its update closes by itself, and a
; virus scanner soon lets go of new files.
!macro moveProgram FROM TO
  StrCpy $0 0
  ${Do}
    ClearErrors
    FileOpen $1 "${FROM}\${NAME}.exe" a
    ${IfNot} ${Errors}
      FileClose $1
      Rename "${FROM}" "${TO}"
      ${IfNot} ${Errors}
        ${ExitDo}
      ${EndIf}
    ${EndIf}
    Sleep 300
    IntOp $0 $0 + 1
    ${If} $0 == 100
      StrCpy $0 0
      ${If} ${Cmd} `MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "${NAME} e ancora aperta, o un altro programma usa i suoi file. Chiudili e riprova." /SD IDCANCEL IDCANCEL`
        Rename "$INSTDIR.old" "$INSTDIR"
        Abort
      ${EndIf}
    ${EndIf}
  ${Loop}
!macroend

Function .onInit
  !insertmacro useOwnFolder
  ${IfNot} ${AtLeastWin10}
    MessageBox MB_OK|MB_ICONSTOP "${NAME} richiede Windows 10 o successivo." /SD IDOK
    Abort
  ${EndIf}
FunctionEnd

Section "" program
  ; Everything is unpacked beside the installed version, which stays whole if that fails.
  DetailPrint "Preparazione di ${NAME} ${VERSION}..."
  SetDetailsPrint none
  RMDir /r "$INSTDIR.new"
  SetOutPath "$INSTDIR.new"
  File /r "${FOLDER}/*"
  WriteUninstaller "$INSTDIR.new\Disinstalla.exe"
  SetOutPath "$PROFILE"
  SetDetailsPrint textonly

  ${If} ${FileExists} "$INSTDIR\*.*"
    DetailPrint "In attesa che ${NAME} si chiuda..."
    RMDir /r "$INSTDIR.old"
    !insertmacro moveProgram "$INSTDIR" "$INSTDIR.old"
  ${EndIf}
  DetailPrint "Installazione di ${NAME} ${VERSION}..."
  !insertmacro moveProgram "$INSTDIR.new" "$INSTDIR"
  RMDir /r "$INSTDIR.old"

  ; A shortcut that the user has removed from his desktop stays away.
  ${IfNot} ${FileExists} "$SMPROGRAMS\${NAME}.lnk"
    CreateShortcut "$DESKTOP\${NAME}.lnk" "${EXECUTABLE}"
  ${EndIf}
  CreateShortcut "$SMPROGRAMS\${NAME}.lnk" "${EXECUTABLE}"
  WriteRegStr HKCU "${REGISTRY}" DisplayName "${NAME}"
  WriteRegStr HKCU "${REGISTRY}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${REGISTRY}" DisplayIcon "${EXECUTABLE}"
  WriteRegStr HKCU "${REGISTRY}" Publisher "Telvara"
  WriteRegStr HKCU "${REGISTRY}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${REGISTRY}" UninstallString '"$INSTDIR\Disinstalla.exe"'
  WriteRegStr HKCU "${REGISTRY}" QuietUninstallString '"$INSTDIR\Disinstalla.exe" /S'
  SectionGetSize ${program} $0
  WriteRegDWORD HKCU "${REGISTRY}" EstimatedSize $0
  WriteRegDWORD HKCU "${REGISTRY}" NoModify 1
  WriteRegDWORD HKCU "${REGISTRY}" NoRepair 1
SectionEnd

Function .onInstSuccess
  ${IfNot} ${Silent}
    Exec '"${EXECUTABLE}"'
  ${EndIf}
FunctionEnd

Function .onInstFailed
  RMDir /r "$INSTDIR.new"
FunctionEnd

Section Uninstall
  !insertmacro useOwnFolder
  RMDir /r "$INSTDIR.old"
  !insertmacro moveProgram "$INSTDIR" "$INSTDIR.old"
  RMDir /r "$INSTDIR.old"
  RMDir /r "$INSTDIR.new"
  Delete "$SMPROGRAMS\${NAME}.lnk"
  Delete "$DESKTOP\${NAME}.lnk"
  DeleteRegKey HKCU "${REGISTRY}"
SectionEnd

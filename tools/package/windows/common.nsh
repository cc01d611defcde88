; What the installer and the small programs share. The values come from windows.ts.
; Not every NSIS comes with the parts for 64-bit programs.
!if /FileExists "${NSISDIR}/Stubs/zlib-amd64-unicode"
  Target amd64-unicode
!else
  Unicode true
!endif
ManifestDPIAware true
Name "${NAME}"
OutFile "${OUTPUT}"
Icon "${ICON}"

VIProductVersion "${VERSION}.0"
VIAddVersionKey ProductName "${NAME}"
VIAddVersionKey FileDescription "${NAME}"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey CompanyName "${PUBLISHER}"
VIAddVersionKey LegalCopyright "${PUBLISHER}"

!include FileFunc.nsh
!include LogicLib.nsh

/** Codes with which the main process marks a failed USB bring-up, where it has no step to name. */
export enum CONNECT_FAIL_ERROR_CODE {
  USB_UNKOWN_ERROR = -11000,
  INSTALL_APK_FAIL = -11001,
  START_SERVER_FAIL = -11002,
  ADB_EXCEPTION = -11003,
  START_ACTIVITY_FAIL = -11004,
  ACCESS_PHONE_IP_FAIL = -10011,
  SCAN_QRCODE_UNKNOW_FAIL = -12000,
  ACCESS_SERVER_FAIL = -12001,
}

/**
 * Why a step of connecting failed: `ErrorX` carries the code from the step that noticed, in either process, to the
 * dialog that tells the user.
 */
export enum ConnectionErrorCode {
  /** The phone or the local connect service can't be reached. */
  pingFailed = 'PI',
  versionFailed = 'VC',
  baseinfoFailed = 'BI',
  /** The phone's socket did not open. */
  ws10380Failed = 'WS',
  /** These two are the phone's own codes. */
  screenLocked = '0007',
  deviceBusy = '0009',
  adbFailed = 'adbFailed',
  startAcvitivtyFailed = 'SA',
  startServerFailed = 'SS',
  startForwardFailed = 'SF',
  gattServerFailed = 'GS',
  serviceFailed = 'SC',
  characteristicsFailed = 'GC',
  bleRequestFailed = 'PC',
  bleRequestTimeout = 'TO',
  bleResponseIPFailed = 'RI',
  bleNoFind = 'NF',
  createAPFailed = 'AP',
  needUpdate = 'UP',
  /** This computer is still cancelling the last connection. */
  canceling = '10013',
  unknow = 'unknow',
  cloudWSConnectFailed = 'cloudErr0',
  cloudRegistrationFailed = 'cloudErr1',
  cloudTimeout = 'cloudErr2',
  cloudBadRequest = 'cloudErr3',
  cloudServerInternalError = 'cloudErr4',
  cloudWaitPeerOnline = 'cloudErr5',
  cloudWaitPeerOnlineTimeout = 'cloudErr6',
  cloudWaitPeerResponeTimeout = 'cloudErr7',
  cloudPeerOffline = 'cloudErr8',
  cloudPushSendError = 'cloudErr9',
  cloudPushNotArrived = 'cloudErr10',
  cloudHandshakeFailed = 'cloudErr100',
  cloudCheckVersionFailed = 'cloudErr101',
  cloudBaseInfoFailed = 'cloudErr102',
}

export class ErrorX extends Error {
  /** A `ConnectionErrorCode`, or a code that the phone sent. */
  readonly code: string

  constructor(code: string, message?: string) {
    super(message)
    this.code = code
  }
}

/** Tags an error with the step in which it happened. Its message, name and stack are kept. */
export function newErrorX(code: string, cause: unknown): ErrorX {
  if (!(cause instanceof Error)) return new ErrorX(code, String(cause))
  const error = new ErrorX(code, cause.message)
  error.name = cause.name
  if (cause.stack !== undefined) error.stack = cause.stack
  return error
}

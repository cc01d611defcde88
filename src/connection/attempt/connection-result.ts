/** How one connect attempt ended, as its callers and the local server's callers hear it. */
export enum ConnectionErrorCodeFO {
  Success = 0,
  OtherDeviceConnecting = 9001,
  SameTypeConnected = 9002,
  AlreadyCancelConnect = 9004,
  NeedUpdate = 9005,
  PingFailed = 9006,
  ConnectServiceInvalidArg = 9101,
  ConnectServiceFailed = 9102,
  /**
   * The websocket-manager tests expect this code both for a phone that answers with a locked
   * screen and for one that stays busy.
   */
  CheckVersionFailed = 9201,
  ConnectToWSError = 9301,
  /**
   * Has no entry in `MESSAGES`, so its message is undefined. A failed base-info check ends with
   * this code too.
   */
  UnkonwError = 9999,
}

/**
 * Partial, so a code may lack a text; the constructor then stores undefined as the message.
 */
const MESSAGES: Partial<Record<ConnectionErrorCodeFO, string>> = {
  [ConnectionErrorCodeFO.Success]: 'success',
  [ConnectionErrorCodeFO.OtherDeviceConnecting]: 'alreay have phone in connecting',
  [ConnectionErrorCodeFO.SameTypeConnected]: 'already connected, cancel auto connect',
  [ConnectionErrorCodeFO.AlreadyCancelConnect]: 'already cancel connect',
  [ConnectionErrorCodeFO.NeedUpdate]: 'need update',
  [ConnectionErrorCodeFO.PingFailed]: 'ping failed',
  [ConnectionErrorCodeFO.ConnectServiceInvalidArg]: 'connectService result: response no error member',
  [ConnectionErrorCodeFO.ConnectServiceFailed]: 'connectService connect failed',
  [ConnectionErrorCodeFO.CheckVersionFailed]: 'check version failed',
  [ConnectionErrorCodeFO.ConnectToWSError]: 'connect to websocket error',
}

export class ConnectionErrorFO {
  code: ConnectionErrorCodeFO
  message: string | undefined
  /** What caused the failure, such as the phone's own answer. */
  origin?: unknown

  constructor(code: ConnectionErrorCodeFO, origin?: unknown) {
    this.code = code
    this.message = MESSAGES[code]
    if (origin !== undefined) this.origin = origin
  }

  toString(): string {
    // `JSON.stringify(undefined)` gives undefined, not a string, so `??` leaves the end blank:
    // code 9004 without an origin reads "error code: 9004, error message: already cancel connect,
    // origin: ".
    return `error code: ${this.code}, error message: ${this.message}, origin: ${JSON.stringify(this.origin) ?? ''}`
  }
}

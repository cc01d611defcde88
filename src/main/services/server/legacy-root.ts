/** The route "/": messages of older local services, in the local framing. Each is answered with plain text. */
import { frame, IsJson, readFrame } from '@/protocol/common/local-framing'
import { ConnectionRendererEvent, type ConnectionRequest } from '@/protocol/common/page-channels'
import { logRequest } from './request-log'
import { tellPage } from './the-page'

/**
 * A body that isn't valid JSON leaves the message undefined, so it ends in the default case like
 * an unknown event. Those callers get an empty string, which carries no frame.
 */
export function oldHandler(body: string): string {
  logRequest(`[httpserver][ondata] server get raw data:${body}`)
  const payload = readFrame(body)
  const message = IsJson(payload) ? JSON.parse(payload) : undefined
  switch (message?.event) {
    case 'checkCurrentPhone':
      logRequest('[httpserver][ondata] event is : checkCurrentPhone')
      return ''
    case 'nfcConection':
      return HandleNfcConnectEvent(message.args)
    case 'notifyUserAcceptConnectionRequest':
      tryToTell(ConnectionRendererEvent.ON_PHONE_ACCEPT_CONNECTION)
      return frame('1')
    default:
      return ''
  }
}

/** These services get the same answer whether or not a window is there to be told. */
const tryToTell: typeof tellPage = (channel, ...args) => {
  try {
    tellPage(channel, ...args)
  } catch (error) {
    logRequest(`[httpserver] ${channel} ${error}`)
  }
}

function HandleNfcConnectEvent(args: unknown): string {
  // Missing or too few arguments give an empty answer and the page hears nothing. frame('0') goes
  // out only after a request was built.
  if (!args) return ''
  if (!Array.isArray(args) || args.length < 7) {
    logRequest('[HandleNfcConnectEvent] arg array length < 7 from the quorService:')
    return ''
  }
  // Seven items reach up to the account. The last two may be absent: with exactly seven,
  // deviceType becomes '' and isOpenIdSame ends as false, because only the string '1' counts as
  // true.
  const [host, name, connectFlag, deviceId, connSeq, isAutoConnect, account = '', deviceType = '', isOpenIdSame] = args
  const request: ConnectionRequest = {
    hostnameFromService: host,
    nameFromService: name,
    isUsbFromService: false,
    connSeq,
    connectFlag,
    deviceId,
    isAutoConnect: isAutoConnect === 'true' || isAutoConnect === true,
    quorAccount: account,
    deviceType,
    isOpenIdSame: isOpenIdSame === '1',
  }
  logRequest(`[HandleNfcConnectEvent] ${JSON.stringify(request)}`)
  tryToTell(ConnectionRendererEvent.ON_CONNECT_REQEUST, request)
  return frame('0')
}

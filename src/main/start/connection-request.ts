/** Passes the phone named on the command line to the main window's page, which connects to it. */
import { commonLog } from '@/base/common/log'
import { openMainWindow } from '@/base/main/main-window'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import type { StartSwitches } from './command-line'

const USB_PAUSE_MS = 100

type Request = Pick<StartSwitches, 'h' | 'n' | 'usb' | 'seq' | 'm' | 'i' | 'a' | 'account' | 'dt' | 'as'>

let request: Request | undefined

/** Stores a start's switches. A second start changes only those that it gives. */
export function storeConnectionRequest(given: Partial<Request>) {
  // A start that names no phone leaves the one that still waits for the page.
  if (given.h || !request?.h) request = { ...request!, ...given }
}

/** The id of the document that last reported being mounted. A reload changes the id. */
let mountedDocument: number | undefined

/** Sends the request to the page, once. `isMounted` is false after a second start. */
export function doConnectionRequest(isMounted: boolean) {
  const window = openMainWindow()
  if (isMounted) mountedDocument = window?.page.documentId
  // A page that is still being loaded can't connect phones. It gets the request when it is mounted.
  else if (window && window.page.documentId !== mountedDocument) return
  if (!request?.h) return
  const { h, n, usb, seq, m, i, a, account, dt, as } = request
  commonLog(`doConnectionRequest hostnameFromService=${h},  isUsbFromService=${usb} nameFromService=${n}`)
  Object.assign(request, { h: '', seq: -1 })
  if (!window) return
  if (usb) {
    if (!isMounted) return
    setTimeout(() => {
      window.page.send(ConnectionRendererEvent.ON_USB_CONNECT_REQEUST, h)
      window.show()
    }, USB_PAUSE_MS)
    return
  }
  const phoneInfo = {
    hostnameFromService: h,
    nameFromService: n,
    isUsbFromService: usb,
    connSeq: seq,
    connectFlag: (m as CONNECT_MODE) || CONNECT_MODE.WLAN,
    deviceId: i,
    isAutoConnect: a,
    quorAccount: account,
    deviceType: dt,
    isOpenIdSame: as,
  }
  commonLog(`doConnectionRequest phoneInfo=${JSON.stringify(phoneInfo)}`)
  window.page.send(ConnectionRendererEvent.ON_CONNECT_REQEUST, phoneInfo)
}

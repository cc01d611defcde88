/** Behaviours that connections to helper programs take on, each by one call when the connection is made. */
import { storedLogin } from '@/base/common/user'
import { sendTask, traceTask } from '@/analytics/entry-points'
import { commonLog } from '@/base/common/log'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { on } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import './common/window-events'
import { APPPublicEvent, type ExternalApplicationServer } from './external-application-server'

/** Up to this many records are logged in full; of more, only their number. */
const LOGGED_RECORDS = 5

/** A program may send its request as an event or as a call. */
function serve(server: ExternalApplicationServer, name: string, handler: (payload: string) => unknown) {
  server.on(name, handler)
  server.registerRPC(name, handler)
}

const idOf = ({ appName, appHashId }: ExternalApplicationServer) => `(name=${appName} appHashId=${appHashId})`

/** Reports analytics events for the program: {type: 1 an event or 2 a trace, eventId, params}. */
export function buryPointMixin(server: ExternalApplicationServer) {
  const log = (text: string) => commonLog(`[connectionModule][buryPointMixin] ${idOf(server)} ${text}`)
  serve(server, 'buryPoint', (payload) => {
    if (typeof payload !== 'string' || !payload) {
      log(`type error: ${payload}`)
      return false
    }
    try {
      const { type, eventId, params } = JSON.parse(payload)
      if (type !== 1 && type !== 2) {
        log(`bad data: ${payload}`)
        return false
      }
      log(`dataPack:${payload} and ready sned report`)
      const report = type === 1 ? sendTask : traceTask
      report({ eventId, params })
      log('sned report success')
      return true
    } catch (error) {
      log(`error: ${error}`)
      return false
    }
  })
}

/** Stores the files that the program has sent or received. True when that is done. */
export function fileTransferRecordMixin(server: ExternalApplicationServer) {
  const log = (text: string) => commonLog(`[fileTransferRecordMixin] ${text}`)
  serve(server, 'fileTransferRecord', (payload) => {
    try {
      const records = JSON.parse(payload)
      const isLong = Array.isArray(records) && records.length >= LOGGED_RECORDS
      log(isLong ? `${records.length} file transfer records received` : `data=${payload}`)
      useCommonStore().PUSH_FILE_TRANSFER_RECORDS(records)
      return true
    } catch (error) {
      log(`err: ${error}`)
      return false
    }
  })
}

/** Takes the program's notices of files that were dropped where they can't go. */
export function fileManagerMixin(server: ExternalApplicationServer) {
  serve(server, 'ignore_drop', (payload) =>
    commonLog(`[connectionModule][fileManagerMixin] ${idOf(server)} receive ignore_drop Msg : ${payload}`),
  )
}

/** While the program is connected, tells it what becomes of the main window, and of the account, with its credentials. */
export function systemEventMixin(server: ExternalApplicationServer, login: () => object | undefined = storedLogin) {
  let subscriptions: (() => void)[] = []
  const unsubscribe = () => {
    for (const stop of subscriptions.splice(0)) stop()
  }
  server.on(APPPublicEvent.APP_CONNECTED, () => {
    unsubscribe()
    subscriptions = [
      on('window/event', (event) => server.sendMsg(`system:${event}`)),
      eventBus.on(EVENT_BUS_ENUM.LOGIN, () => server.sendMsg('system:login', login())),
      eventBus.on(EVENT_BUS_ENUM.LOGOUT, () => server.sendMsg('system:sign-out', {})),
    ]
  })
  server.on(APPPublicEvent.APP_DISCONNECTED, unsubscribe)
}

/**
 * A stand-in for the local sync service: it keeps the commands that it is given, and sends messages on request.
 * `startSyncService` is for tests; run by itself it takes the service's usual port, and
 * `npm run stand-in sync-service` works it.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { openControl, type Commands } from './control-route.ts'

export const SYNC_SERVICE_PORT = 9996

/** One frame, in either direction. */
export interface SyncFrame {
  moduleId: number
  msg: { cmd: string; exdata?: string; taskId?: number; [more: string]: unknown }
}

/** What the service answers at once, by command: nothing is left to be synchronised here. */
const ANSWERS: Record<string, { cmd: string; exdata: string }> = {
  CHECK_LOCAL_DATA_COMMON: { cmd: 'IS_HAS_LOCAL_DIRTY_DATA_COMMON', exdata: '0' },
  CHECK_LOCAL_DATA_SINGLE: { cmd: 'IS_HAS_LOCAL_DIRTY_DATA_SINGLE', exdata: '0' },
  CHECK_SYNCED_DATA_COMMON: { cmd: 'IS_HAS_SYNCED_DATA_COMMON', exdata: '0' },
  CHECK_ALL_SYNC: { cmd: 'IS_HAS_ALL_SYNC_COMMON', exdata: '1' },
}

export async function startSyncService(port = 0): Promise<StandInSyncService> {
  const service = new StandInSyncService()
  await service.start(port)
  return service
}

export class StandInSyncService {
  port = 0
  /** Every command that came, in order. */
  readonly commands: SyncFrame[] = []
  #server: WebSocketServer | undefined

  async start(port = this.port) {
    const server = new WebSocketServer({ port, host: '127.0.0.1' })
    server.on('connection', (socket) => {
      socket.on('error', () => {})
      socket.on('message', (data) => {
        const frame: SyncFrame = JSON.parse(String(data))
        this.commands.push(frame)
        const answer = ANSWERS[frame.msg.cmd]
        if (answer) this.send(frame.moduleId, answer.cmd, answer.exdata, frame.msg.taskId)
      })
    })
    await once(server, 'listening')
    this.port = (server.address() as AddressInfo).port
    this.#server = server
  }

  /** Sends a message to every connected program. */
  send(moduleId: number, cmd: string, exdata = '', taskId = 0) {
    const msg = { cmd, exdata, recordIdTable: [], resMsg: '', taskId, resCode: 0 }
    this.sendText(JSON.stringify({ moduleId, msg }))
  }

  sendText(text: string) {
    for (const client of this.#server?.clients ?? []) client.send(text)
  }

  /** Ends the service as a crash would; `start` brings it back on its port. */
  stop(): Promise<void> {
    const server = this.#server
    this.#server = undefined
    for (const client of server?.clients ?? []) client.terminate()
    return new Promise((resolve) => (server ? server.close(() => resolve()) : resolve()))
  }
}

function syncCommands(service: StandInSyncService): Commands {
  return {
    send: (moduleId = '4', cmd = 'HAS_NEW_DATA', exdata = '') => service.send(Number(moduleId), cmd, exdata),
    stop: () => service.stop(),
    start: () => service.start(),
    state: () => ({ commands: service.commands.slice(-20) }),
  }
}

if (import.meta.main) {
  const service = await startSyncService(SYNC_SERVICE_PORT)
  await openControl('127.0.0.1', SYNC_SERVICE_PORT - 1, syncCommands(service))
  console.log(`The sync service is at 127.0.0.1:${service.port}`)
}

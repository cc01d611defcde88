/**
 * A stand-in for the local sync service: it keeps the commands that it is given, and sends messages on request.
 * Each of its modules is a file in `sync-service/`.
 * `startSyncService` is for tests; run by itself it takes the service's usual port, and
 * `npm run stand-in sync-service` works it.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { PORTS } from '../src/base/common/ports.ts'
import { openControl, type Commands } from './control-route.ts'
import { databaseFolder } from './databases.ts'
import { AlbumModule } from './sync-service/album.ts'
import { CalendarModule } from './sync-service/calendar.ts'
import { CommonModule } from './sync-service/common.ts'
import type { SyncFrame, SyncHost, SyncModule } from './sync-service/module.ts'
import { OutsideAccounts } from './sync-service/outside-accounts.ts'
import { NotesModule } from './sync-service/notes.ts'
import { endWhereTaken } from './taken-port.ts'

export async function startSyncService(port = 0, folder = databaseFolder()): Promise<StandInSyncService> {
  const service = new StandInSyncService(folder)
  await service.start(port)
  return service
}

export class StandInSyncService implements SyncHost {
  port = 0
  readonly folder: string
  /** Every command that came, in order. */
  readonly commands: SyncFrame[] = []
  // Each property that can `receive` gets the program's commands.
  readonly album = new AlbumModule(this)
  readonly calendar = new CalendarModule(this)
  readonly outsideAccounts = new OutsideAccounts(this)
  readonly common = new CommonModule(this)
  readonly notes = new NotesModule(this)

  private server: WebSocketServer | undefined

  constructor(folder: string) {
    this.folder = folder
  }

  get modules(): SyncModule[] {
    return Object.values(this).filter((value) => value?.receive)
  }

  async start(port = this.port) {
    const server = new WebSocketServer({ port, host: '127.0.0.1' })
    server.on('connection', (socket) => {
      socket.on('error', () => {})
      socket.on('message', (data) => {
        const frame: SyncFrame = JSON.parse(String(data))
        this.commands.push(frame)
        for (const module of this.modules) module.receive(frame)
      })
    })
    await once(server, 'listening')
    this.port = (server.address() as AddressInfo).port
    this.server = server
  }

  /** Sends a message to every connected program. */
  send(moduleId: number, cmd: string, exdata = '', taskId = 0, more = {}) {
    const msg = { cmd, exdata, recordIdTable: [], resMsg: '', taskId, resCode: 0, ...more }
    this.sendText(JSON.stringify({ moduleId, msg }))
  }

  sendText(text: string) {
    for (const client of this.server?.clients ?? []) client.send(text)
  }

  /** Ends the service as a crash would; `start` brings it back on its port. */
  stop(): Promise<void> {
    const server = this.server
    this.server = undefined
    for (const client of server?.clients ?? []) client.terminate()
    return new Promise((resolve) => (server ? server.close(() => resolve()) : resolve()))
  }
}

function syncCommands(service: StandInSyncService): Commands {
  return {
    send: (moduleId = '4', cmd = 'HAS_NEW_DATA', exdata = '') => service.send(Number(moduleId), cmd, exdata),
    ...Object.assign({}, ...service.modules.map(({ commands }) => commands)),
    stop: () => service.stop(),
    start: () => service.start(),
    state: () => ({ commands: service.commands.slice(-20) }),
  }
}

if (import.meta.main) {
  const service = await startSyncService(PORTS.syncService).catch(endWhereTaken)
  service.notes.uploadRegularly()
  await openControl('127.0.0.1', PORTS.syncService - 1, syncCommands(service))
  console.log(`The sync service is at 127.0.0.1:${service.port}`)
}

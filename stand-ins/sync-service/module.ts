/** What each module of the sync stand-in is made of. A module owns one database file, as it does in the real service. */
import type { Commands } from '../control-route.ts'

/** One frame, in either direction. */
export interface SyncFrame {
  moduleId: number
  msg: { cmd: string; exdata?: string; taskId?: number; [more: string]: unknown }
}

/** What a module can use of the service. */
export interface SyncHost {
  /** The folder of the database files. */
  readonly folder: string
  /** Sends a message to every connected program; `more` replaces fields such as `recordIdTable`. */
  send(moduleId: number, cmd: string, exdata?: string, taskId?: number, more?: object): void
}

export interface SyncModule {
  /** Gets every command of the program, whichever module it names. */
  receive(frame: SyncFrame): unknown
  /** What `npm run stand-in sync-service` offers for this module. */
  readonly commands?: Commands
}

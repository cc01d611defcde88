/** The built program with a notes database, and the sync stand-in working on that file from this process. */
import { mkdtempSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { PORTS } from '../src/base/common/ports.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import { startSyncService } from '../stand-ins/sync-service.ts'
import { openNotesDatabase } from '../stand-ins/sync-service/note-tables.ts'
import { Program, until } from './program.ts'

export interface NotesPage {
  hybridBridgeAsync(name: string, data?: unknown): Promise<unknown>
  createInfoNote(article: object): Promise<string>
}

export type NotesProgram = Awaited<ReturnType<typeof startWithNotes>>

/**
 * `fill` gets the database before the sync service and the program start, so both find its rows at
 * their first look. The folder is new for each call, so no run meets the notes of another.
 */
export async function startWithNotes(fill: (database: DatabaseSync) => void) {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'brolane', 'database')
  makeDatabases(folder)
  const database = openNotesDatabase(folder)
  fill(database)
  const service = await startSyncService(PORTS.syncService, folder)
  const program = await Program.start({ data })
  const { page } = program
  // The notes add their look-ups to `FileManager` when they begin to listen.
  await page.waitForFunction('globalThis.FileManager?.getResourceMap')
  // As a string, the call runs in the page's own scope. `until` sends it again and again until the
  // service has a command on record, so it doesn't matter if the first ones come too early.
  const ping = `hybridBridgeAsync('triggerUpdateMessage', { moduleId: 2, cmd: 'ENTER_CUR_PAGE' })`
  await until(async () => (await page.evaluate(ping)) && service.commands.length, 'the sync service')

  return {
    program,
    service,
    database,
    folder,
    // The argument travels as JSON text within `call`, so a bare guid arrives as a quoted string.
    run: (methodName: string, argument: unknown) =>
      page.evaluate((call) => (globalThis as never as NotesPage).hybridBridgeAsync('note/runDataBaseMethod', call), {
        methodName,
        data: JSON.stringify(argument),
      }),
    /** How many notes the page's store lists. */
    listed: () =>
      page.evaluate(
        `document.querySelector('[data-v-app]').__vue_app__.config.globalProperties.$pinia.state.value.note.noteList.length`,
      ),
    // This process closes its own connection first; then the program and the service stop side by
    // side.
    async stop() {
      database.close()
      await Promise.all([program.stop(), service.stop()])
    },
  }
}

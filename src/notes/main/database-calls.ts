/** Runs the data-access method that a page names. Nothing else of the database object can be reached, SQL least of all. */
import type { BridgeError } from '@/base/common/bridge'
import { errorText } from '@/base/common/error-text'
import type { DatabaseCall } from '@/data/common/database-calls'
import { databaseOperations, runDataBaseMethod, type Reply } from '@/data/main/database-operations'
import type { NoteMethodName } from '../common/database-methods'
import { NoteDao, reads, writes } from './dao/note-dao'

const operations = databaseOperations(NoteDao.getInstance, Object.keys({ ...reads, ...writes }) as NoteMethodName[])
const run = runDataBaseMethod(() => operations)

/** A failed read is answered without data. A failed write is told, or the page would go on as if it had worked. */
export function runNoteMethod(call: DatabaseCall, reply: Reply): Promise<void> {
  return run(call, (result, failure) => {
    if (!failure || !Object.hasOwn(writes, call.methodName ?? '')) return reply(result, failure)
    const message = errorText(failure)
    reply({ code: -1, message, error: message } satisfies BridgeError, failure)
  })
}

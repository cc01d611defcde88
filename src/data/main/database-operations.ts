/**
 * Runs database operations that pages name through the bridge. A module lists the operations it offers; no other method
 * of its data-access object can be reached.
 *
 *     const operations = databaseOperations(() => NoteDao.getInstance(), ['note_getAllNote', 'note_deleteNote'])
 *     handlers.runDataBaseMethod = runDataBaseMethod(() => operations)
 */
import type { DatabaseCall } from '../common/database-calls'

export type Operations = ReadonlyMap<string, (argument: unknown) => unknown>

/** Only the result reaches the page; the failure stays in the main process. */
export type Reply = (result?: unknown, failure?: unknown) => void

type Method<D> = { [K in keyof D]: D[K] extends (...args: never[]) => unknown ? K : never }[keyof D] & string

/** The data-access object is made with the first call. */
export function databaseOperations<D extends object>(dao: () => D, names: readonly Method<D>[]): Operations {
  const run = (name: Method<D>) => (argument: unknown) => (dao()[name] as (argument: unknown) => unknown)(argument)
  return new Map(names.map((name) => [name, run(name)]))
}

/** The bridge method of one module. The log gets the calls' names and failures, never their data. */
export function runDataBaseMethod(choose: (type?: string) => Operations, log?: Pick<typeof __log, 'info' | 'error'>) {
  return async ({ methodName, data, type }: DatabaseCall, reply: Reply): Promise<void> => {
    if (!methodName) {
      log?.error('[runDataBaseMethod]error - 参数不全')
      return reply(undefined, new Error('参数不全'))
    }
    log?.info(`[runDataBaseMethod][${methodName}]`)
    let result: unknown
    try {
      const operation = choose(type).get(methodName)
      if (!operation) throw new Error('method does not exist')
      result = await operation(data ? parse(data) : undefined)
    } catch (failure) {
      log?.error(`[runDataBaseMethod][${methodName}] catch error - ${failure}`)
      return reply(undefined, failure)
    }
    reply(result)
  }
}

/** The error of `JSON.parse` quotes the input, which may hold account data, so it is replaced. */
function parse(data: string): unknown {
  try {
    return JSON.parse(data)
  } catch {
    throw new Error('The data is no JSON text')
  }
}

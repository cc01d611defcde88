/** The notes in the running program, with ten thousand of them: lists and search beside their bare statements. */
import { resolve } from 'node:path'
import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { runnerImport } from 'vite'
import { startWithNotes, type NotesPage } from '../../test/notes-program.ts'
import { until } from '../../test/program.ts'
import { median, type BenchRow } from './database.ts'

const NOTES = 10_000
const CHANGED_NOTES = 1000
/**
 * Added to the page and search targets on top of one and a half times the bare statement: a bare 2
 * ms gives a target of 6 ms.
 */
const BRIDGE_MS = 3
/**
 * Odd, so that the median is one real sample: index 10 of the 21 sorted times.
 */
const REPEATS = 21
/**
 * Goes into the SQL text between single quotes, so it must not contain one. It comes to 5160
 * characters a note.
 */
const CONTENT = '<p>Some words of a note, and some more.</p>'.repeat(120)

type Notes = Awaited<ReturnType<typeof startWithNotes>>
type Call = [methodName: string, argument: object | string]

/** Each note has a tag and a picture; one in a hundred holds the keyword. */
function addNotes(database: DatabaseSync, from: number, to: number) {
  // LIMIT ends the recursion, so the numbers run from `from` to `to - 1`: 1000 and 10000 give 9000
  // rows, up to 9999. `to` must not be below `from`, because SQLite takes a negative LIMIT as
  // none.
  const numbers = `WITH RECURSIVE number(n) AS (SELECT ${from} UNION ALL SELECT n + 1 FROM number LIMIT ${to - from})`
  // A WITH clause belongs to one statement, so each INSERT repeats it. The remainder is 0 for n0,
  // n100 and so on, and those get the keyword. 7919 shares no factor with 10,000, so the update
  // times are all different but out of step with the numbers: note 1 gets 7919, note 2 gets 5838.
  database.exec(`
    ${numbers} INSERT INTO Note (guid, deleted, noteBookGuid, title, contentDigest, contentNote, createTime, updateTime)
      SELECT 'n' || n, 1, '0', 'Note ' || n, 'Some words', '${CONTENT}' || iif(n % 100, '', 'quiz'), n, n * 7919 % ${NOTES}
      FROM number;
    ${numbers} INSERT INTO Tag (guid, noteGuid, name, deleted) SELECT 't' || n, 'n' || n, 'tag', 1 FROM number;
    ${numbers} INSERT INTO Resource (guid, noteGuid, mime, deleted) SELECT 'r' || n, 'n' || n, 'png', 1 FROM number`)
}

export async function benchNotes(): Promise<BenchRow[]> {
  const notes = await startWithNotes((database) => addNotes(database, 0, NOTES / 10))
  const { database, program } = notes
  try {
    // Note n5 is in the first tenth, so the same two calls work before and after the rest is
    // added.
    const save: Call[] = [
      ['note_findNote', 'n5'],
      ['note_pc_updateNote', { guid: 'n5', content: CONTENT, dirty: 1 }],
    ]
    // Has to be timed before the table grows, since the target of the later save is twice this
    // value.
    const saveAmongFew = await timeInPage(notes, save)
    // Starts where the first call ended, so that no guid comes twice.
    addNotes(database, NOTES / 10, NOTES)

    const query = { pageNum: 3 }
    const request = { keyword: 'quiz', page: 0, pageSize: 20 }
    const bare = await bareTimes(database, query, request)
    // The answer is dropped. The next one is reported for the page, search and save timings alone,
    // so no other work belongs between the two.
    await program.ask(['standstill'])
    const page = await timeInPage(notes, [['note_getAllNote', query]])
    const search = await timeInPage(notes, [['search_getSearchResult', request]])
    const saveAmongMany = await timeInPage(notes, save)
    const standstill = await program.ask<number>(['standstill'])
    const frame = await longestFrame(notes)
    // Asked again after the sync, so that its standstill is kept apart from the one of the lists
    // and saves.
    const standstillInSync = await program.ask<number>(['standstill'])

    return [
      { name: `Notes: a page of the list out of ${NOTES}`, value: page, target: 1.5 * bare.page + BRIDGE_MS },
      { name: 'Notes: a search', value: search, target: 1.5 * bare.search + BRIDGE_MS },
      { name: 'Notes: a save, beside one among a tenth of the notes', value: saveAmongMany, target: 2 * saveAmongFew },
      { name: 'Notes: longest standstill of the main process meanwhile', value: standstill, target: 10 },
      { name: `Notes: longest frame while ${CHANGED_NOTES} synced notes are applied`, value: frame, target: 100 },
      { name: 'Notes: longest standstill of the main process during that sync', value: standstillInSync, target: 10 },
    ]
  } finally {
    await notes.stop()
  }
}

/**
 * Loads the module through Vite, which resolves its `@` imports. The paths start from the working
 * directory, so this has to run in the project's root folder. The type T is only asserted.
 */
const daoFile = async <T>(name: string) =>
  (await runnerImport<T>(resolve(`src/notes/main/dao/${name}.ts`), { resolve: { alias: { '@': resolve('src') } } }))
    .module

type Lists = typeof import('../../src/notes/main/dao/note-lists.ts')
type Searches = typeof import('../../src/notes/main/dao/search-statements.ts')

/** The program's own statements, on this process's connection. */
async function bareTimes(database: DatabaseSync, query: object, request: Parameters<Searches['noteStatement']>[0]) {
  // Prepares and binds outside the timed function, so that only running the statement and fetching
  // its rows counts. SQLite has no array values, so a list is bound as one JSON text.
  const time = ({ sql, values }: { sql: string; values: unknown[] }) => {
    const statement = database.prepare(sql)
    const bound = values.map((value) => (Array.isArray(value) ? JSON.stringify(value) : value) as SQLInputValue)
    return median(async () => statement.all(...bound), REPEATS)
  }
  const columns = database.prepare("SELECT name FROM pragma_table_info('Note')").all()
  // The list statement is given every column of the table but the two that hold whole contents.
  const listed = columns.map(({ name }) => name).filter((name) => name !== 'contentNote' && name !== 'originContent')
  return {
    page: await time((await daoFile<Lists>('note-lists')).pageStatement(listed.join(), query, [])),
    search: await time((await daoFile<Searches>('search-statements')).noteStatement(request)!),
  }
}

/** The median time of the calls, one after the other, as the page sees it. */
function timeInPage({ program }: Notes, calls: Call[]): Promise<number> {
  // Puppeteer sends this function to the page as source text, so it can use nothing from this
  // module: the calls and the number of repeats come in as arguments.
  const measure = async (calls: Call[], repeats: number) => {
    const times: number[] = []
    for (let at = 0; at < repeats; at++) {
      const start = performance.now()
      for (const [methodName, argument] of calls) {
        const call = { methodName, data: JSON.stringify(argument) }
        // A falsy answer ends the measurement with NaN, so that a call that failed quickly doesn't
        // pass for a fast one.
        if (!(await (globalThis as never as NotesPage).hybridBridgeAsync('note/runDataBaseMethod', call))) return NaN
      }
      // One sample covers the whole sequence, which for a save is both the reading and the update.
      times.push(performance.now() - start)
    }
    return times.sort((a, b) => a - b)[Math.floor(repeats / 2)]!
  }
  return program.page.evaluate(measure, calls, REPEATS)
}

async function longestFrame({ program, service, listed }: Notes): Promise<number> {
  // `-last` is read before the assignment in the same expression: with 100 before and 116 now it
  // gives 16. The braces keep `last` and `onFrame` local, while the result is a global that a
  // later evaluate can read.
  await program.page.evaluate(`{
    globalThis.longestFrame = 0
    let last = performance.now()
    const onFrame = () => {
      longestFrame = Math.max(longestFrame, -last + (last = performance.now()))
      requestAnimationFrame(onFrame)
    }
    requestAnimationFrame(onFrame)
  }`)
  // These guids, n0 to n999, are already in the table, so the sync meets existing notes.
  await service.notes.bring(Array.from({ length: CHANGED_NOTES }, (_, at) => ({ guid: `n${at}`, title: 'Changed' })))
  await until(async () => (await listed()) === CHANGED_NOTES, 'the changed notes')
  // Lets one more frame pass. `onFrame` asked for it earlier and so runs first, which puts the
  // last gap into the result before it is read.
  await program.page.evaluate('new Promise(requestAnimationFrame)')
  return (await program.page.evaluate('longestFrame')) as number
}

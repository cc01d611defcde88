/**
 * Keeps the program to one running instance for each data folder. The first one holds a lock in that folder. A later start
 * hands over its arguments and ends.
 */
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import os from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as delay } from 'node:timers/promises'

/** How long a start waits for an instance that ends, or that doesn't listen yet. */
const PATIENCE_MS = 15_000
/** How long it waits for one that listens, and that may itself be starting on a busy computer. */
const ANSWER_MS = 60_000
const PAUSE_MS = 50
/** Far more than any command line; whoever sends more isn't a second start. */
const MAX_LENGTH = 1024 * 1024

/**
 * Where the running instance listens, and what it wants to hear. Only its own user can read this, and the address is new
 * for every run: another user of the computer could take one that is known before.
 */
interface Door {
  address: string
  key: string
}

type OnSecondStart = (args: string[]) => boolean | Promise<boolean>

/** Held until the process ends, however that happens. */
const locks: DatabaseSync[] = []

/**
 * True when this is the first instance. False: the running one has the arguments now. `onSecondStart` returns false while
 * the program ends; the later start then waits for that, and takes its place.
 */
export async function becomeFirstInstance(dataFolder: string, args: string[], onSecondStart: OnSecondStart) {
  const doorFile = join(dataFolder, 'instance.key')
  let deadline = Date.now() + PATIENCE_MS
  while (Date.now() < deadline) {
    if (takeLock(join(dataFolder, 'instance.lock'))) {
      rmSync(doorFile, { force: true, recursive: true })
      // It isn't awaited: the module that makes the key takes long to load.
      listen(doorFile, onSecondStart).catch((error) => globalThis.__log?.error('No later start can be heard: ', error))
      return true
    }
    const door = readDoor(doorFile)
    const askedAt = Date.now()
    if (door && (await handOver(door, args))) return false
    // An instance that was itself starting, and ends now, has the whole time for that.
    deadline += Date.now() - askedAt
    await delay(PAUSE_MS)
  }
  throw notAnswering()
}

const notAnswering = () => new Error('Another start of Tolvane neither answers nor ends.')

function takeLock(file: string): boolean {
  try {
    return lockDatabase(file)
  } catch {
    for (const path of [file, `${file}-journal`, `${file}-wal`]) makeEmpty(path)
    return lockDatabase(file)
  }
}

/** The lock of a database that stays empty: the system frees it even when the process is killed. */
function lockDatabase(file: string): boolean {
  // Whoever can read the file can also keep it locked.
  if (!existsSync(file)) writeFileSync(file, '', { mode: 0o600 })
  const lock = new DatabaseSync(file, { timeout: 0 })
  try {
    lock.exec('BEGIN EXCLUSIVE')
    locks.push(lock)
    return true
  } catch (error) {
    lock.close()
    const SQLITE_BUSY = 5
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false
    throw error
  }
}

/** A damaged file is emptied in place: another start may have done so at the same time, and holds its lock by now. */
function makeEmpty(path: string) {
  try {
    truncateSync(path)
  } catch {
    rmSync(path, { force: true, recursive: true })
  }
}

async function listen(doorFile: string, onSecondStart: OnSecondStart) {
  const { randomUUID } = await import('node:crypto')
  const door: Door = { address: socketAddress(`tolvane-${randomUUID()}`), key: randomUUID() }
  const server = createServer((socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('error', () => {})
    socket.on('data', async (chunk: string) => {
      text += chunk
      if (text.length > MAX_LENGTH) socket.destroy()
      if (!text.endsWith('\n')) return
      const given = readStart(text, door.key)
      socket.end(given && (await onSecondStart(given)) ? 'taken' : 'refused')
    })
  })
  server.unref()
  await once(server.listen(door.address), 'listening')
  writeFileSync(doorFile, JSON.stringify(door), { mode: 0o600 })
}

function readStart(text: string, key: string): string[] | undefined {
  try {
    const start = JSON.parse(text) as { key: string; args: string[] }
    const isArguments = Array.isArray(start.args) && start.args.every((item) => typeof item === 'string')
    return start.key === key && isArguments ? start.args : undefined
  } catch {
    return undefined
  }
}

function socketAddress(name: string): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  if (process.platform === 'linux') return `\0${name}`
  return join(os.tmpdir(), `${name}.sock`)
}

/** Undefined while the running instance has yet to write it. */
function readDoor(file: string): Door | undefined {
  try {
    const door = JSON.parse(readFileSync(file, 'utf8')) as Door | null
    return typeof door?.address === 'string' ? door : undefined
  } catch {
    return undefined
  }
}

/** Whether the running instance has taken the arguments. */
function handOver({ address, key }: Door, args: string[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify({ key, args })}\n`))
    socket.setTimeout(ANSWER_MS, () => reject(notAnswering()))
    socket.on('data', (answer) => resolve(String(answer) === 'taken'))
    socket.on('error', () => {})
    socket.on('close', () => resolve(false))
  })
}

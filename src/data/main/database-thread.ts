/** The main process's side of the database thread: sends it requests and returns the answers. */
import { existsSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import type { DatabaseReply, DatabaseRequest } from './database-protocol.ts'

interface Waiting {
  resolve: (answer: never) => void
  reject: (failure: Error) => void
}

const REST_PAUSE_MS = 5

const waiting = new Map<number, Waiting>()
let lastRequest = 0
let thread: Worker | undefined

export function askDatabase<T>(request: DatabaseRequest): Promise<T> {
  return new Promise((resolve, reject) => {
    thread ??= startThread()
    const id = ++lastRequest
    thread.postMessage({ id, ...request })
    waiting.set(id, { resolve, reject })
    // The process may end while the thread is idle, but not before a write has landed.
    thread.ref()
  })
}

/** Waits until every statement has landed. For the program's end. */
export async function databasesAtRest() {
  while (waiting.size) await wait(REST_PAUSE_MS)
}

function startThread(): Worker {
  const worker = new Worker(threadAddress(), { name: 'databases' })
  worker.on('message', settle)
  worker.on('error', (error) => giveUp(worker, error))
  worker.on('exit', () => giveUp(worker, new Error('The database thread has ended')))
  return worker
}

/** Beside this file in the source; in a build beside the entry, which may lie one folder above. */
function threadAddress(): URL {
  const places = ['./database-worker.ts', './database-worker.js', '../database-worker.js']
  return places.map((place) => new URL(place, import.meta.url)).find((address) => existsSync(address))!
}

function settle({ request, answer, failure }: DatabaseReply) {
  const { resolve, reject } = waiting.get(request)!
  waiting.delete(request)
  if (waiting.size === 0) thread?.unref()
  if (failure) reject(Object.assign(new Error(failure.message), { code: failure.code }))
  else resolve(answer as never)
}

/** The next request starts a new thread. */
function giveUp(ended: Worker, reason: Error) {
  if (thread !== ended) return
  thread = undefined
  for (const { reject } of waiting.values()) reject(reason)
  waiting.clear()
}

/**
 * Keeps the program to one running instance for each data folder. A later start finds the first one at a local socket,
 * hands over its arguments and ends.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import os from 'node:os'
import { join } from 'node:path'

/** Far more than any command line; whoever sends more isn't a second start. */
const MAX_LENGTH = 1024 * 1024

/** What the running instance says to a later start. */
type Answer = 'taken' | 'wrong key' | 'ending'

/**
 * True when this is the first instance. False: the running one has the arguments now. `onSecondStart` gives false while
 * the program ends; the later start then waits for that, and takes its place.
 */
export async function becomeFirstInstance(
  dataFolder: string,
  args: string[],
  onSecondStart: (args: string[]) => boolean,
): Promise<boolean> {
  const keyFile = join(dataFolder, 'instance.key')
  const address = socketAddress(dataFolder)
  let key = ''
  const server = createServer((socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('error', () => {})
    socket.on('data', (chunk: string) => {
      text += chunk
      if (text.length > MAX_LENGTH) socket.destroy()
      if (!text.endsWith('\n')) return
      const given = readStart(text, key)
      const answer: Answer = !given ? 'wrong key' : onSecondStart(given) ? 'taken' : 'ending'
      socket.end(answer)
    })
  })
  for (;;) {
    if (await listens(server, address)) {
      server.unref()
      // Every user of the computer can reach the socket, but only this one can read the key file. It isn't awaited: the
      // module that makes the key takes long to load.
      void import('node:crypto').then(({ randomUUID }) => {
        key = randomUUID()
        writeFileSync(keyFile, key, { mode: 0o600 })
      })
      return true
    }
    if (await handOver(address, keyFile, args)) return false
    // Only a file can be left over from a killed instance; the other kinds of socket end with their process.
    if (address.startsWith('/')) rmSync(address, { force: true })
  }
}

function readStart(text: string, key: string): string[] | undefined {
  try {
    const start = JSON.parse(text) as { key: string; args: string[] }
    const isArguments = Array.isArray(start.args) && start.args.every((item) => typeof item === 'string')
    return key && start.key === key && isArguments ? start.args : undefined
  } catch {
    return undefined
  }
}

function socketAddress(dataFolder: string): string {
  const name = `tolvane-${digest(dataFolder)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  if (process.platform === 'linux') return `\0${name}`
  return join(os.tmpdir(), `${name}.sock`)
}

/** A simple hash to tell folders apart. The name is needed before the crypto module could be loaded. */
function digest(text: string): string {
  let hash = 0xcbf29ce484222325n
  for (const byte of Buffer.from(text)) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  return hash.toString(36)
}

function listens(server: Server, address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false)
      else reject(error)
    })
    server.listen(address, () => resolve(true))
  })
}

/** How long a start waits for an instance that ends, or that has begun to listen and not yet written its key. */
const PATIENCE_MS = 15_000
const PAUSE_MS = 50

/** True when the running instance has taken the arguments; false when there is none any more. */
async function handOver(address: string, keyFile: string, args: string[]): Promise<boolean> {
  const deadline = Date.now() + PATIENCE_MS
  while (Date.now() < deadline) {
    const answer = await new Promise<Answer | 'nobody' | 'silence'>((resolve) => {
      const socket = connect(address, () => socket.write(`${JSON.stringify({ key: readKey(keyFile), args })}\n`))
      socket.setTimeout(deadline - Date.now(), () => {
        resolve('silence')
        socket.destroy()
      })
      socket.on('data', (data) => resolve(String(data) as Answer))
      socket.on('error', () => resolve('nobody'))
      socket.on('close', () => resolve('nobody'))
    })
    if (answer === 'taken') return true
    if (answer === 'nobody') return false
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
  throw new Error('Another start of Tolvane neither answers nor ends.')
}

function readKey(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

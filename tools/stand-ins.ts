// Starts the stand-ins for phones, services and servers, each only where nobody else answers on its port.
import { spawn, type ChildProcess } from 'node:child_process'
import { connect } from 'node:net'
import { resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PORTS } from '../src/base/common/ports.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import { PHONE_HOST } from '../stand-ins/phone/address.ts'

/** Each program of the folder `stand-ins` and the port on which the real one would listen. */
const STAND_INS = [
  { program: 'phone.ts', port: PORTS.phoneConnection, host: PHONE_HOST },
  { program: 'adb.ts', port: PORTS.adbServer },
  { program: 'sync-service.ts', port: PORTS.syncService },
  { program: 'connect-service.ts', port: PORTS.connectService },
  { program: 'cloud.ts', port: PORTS.cloudStandIn },
]

/** Plays every native helper program that isn't installed; the main process starts it. */
const HELPER_PROGRAM = resolve('stand-ins/helper-program.ts')

/** What the main process needs to know to reach them. */
export const standInSettings = {
  TOLVANE_HELPER_STAND_IN: HELPER_PROGRAM,
  TOLVANE_APK_STAND_IN: resolve('stand-ins/apks'),
  TOLVANE_CLOUD_STAND_IN: `http://127.0.0.1:${PORTS.cloudStandIn}`,
}

const PROBE_MS = 300
const ASK_AGAIN_MS = 20

export async function startStandIns(): Promise<ChildProcess[]> {
  try {
    makeDatabases()
  } catch (error) {
    console.error(`No stand-in is started, since their databases can't be made: ${(error as Error).message}`)
    return []
  }
  const free = await Promise.all(STAND_INS.map(async (standIn) => ((await isAnswered(standIn)) ? [] : [standIn])))
  return Promise.all(free.flat().map(start))
}

/** Resolves once the stand-in answers or has ended: a program that came first would log errors, and wait to try again. */
async function start({ program, port, host = '127.0.0.1' }: (typeof STAND_INS)[number]): Promise<ChildProcess> {
  console.log(`Nobody answers at ${host}:${port}: starting the stand-in ${program}`)
  const child = spawn(process.execPath, [resolve('stand-ins', program)], { stdio: ['ignore', 'ignore', 'inherit'] })
  const isRunning = () => child.exitCode === null && child.signalCode === null
  while (isRunning() && !(await isAnswered({ port, host }))) await wait(ASK_AGAIN_MS)
  return child
}

function isAnswered({ port, host = '127.0.0.1' }: { port: number; host?: string }): Promise<boolean> {
  return new Promise((answer) => {
    const socket = connect({ port, host, timeout: PROBE_MS })
    const end = (isThere: boolean) => {
      socket.destroy()
      answer(isThere)
    }
    socket.on('connect', () => end(true))
    socket.on('error', () => end(false))
    socket.on('timeout', () => end(false))
  })
}

/** Whether this computer reaches a phone's address: by ping, and by a connection to a port. */
import { connect, isIPv4 } from 'node:net'
import { PathUtil } from '@/base/main/paths'
import { runCommand, startProgram } from '@/platform/main/commands'
import { isMac, isRealSystem } from '@/platform/main/facts'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { log } from './computer-log'

/** In ms. */
const TELNET_MS = 5000
/** How long to wait without any answer. */
const IDLE_MS = 1000

/** Closes the telnet program's connection as soon as it is there. */
const TELNET_CLOSE = '\x1dclose\r'

/** Three echo requests, each with half a second for its reply. */
export async function pingIp(ip: string): Promise<unknown> {
  if (!isIPv4(ip)) throw new Error(`no address: ${ip}`)
  try {
    const answer = await ping(ip)
    log(`ping ${ip} succeeded`)
    return answer
  } catch (error) {
    log(`ping ${ip} failed: `, error)
    throw error
  }
}

/** Completes when the port takes a connection, which is closed at once. */
export function telnetIpPort(ip: string, port: number, timeout = TELNET_MS): Promise<unknown> {
  if (!isIPv4(ip) || !Number.isInteger(port)) return Promise.reject(new Error(`no address: ${ip}:${port}`))
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      stop()
      reject(new Error(`telnet timeout ${timeout}ms`))
    }, timeout)
    const settle = (error?: Error | null) => {
      clearTimeout(timer)
      if (error) reject(error)
      else resolve(true)
    }
    const stop = isMac() ? runTelnet(ip, port, settle) : openSocket(ip, port, settle)
  })
}

/** The switches for ping depend on the real system, not on the one that the program pretends to run on. */
function ping(ip: string): Promise<unknown> {
  if (!isRealSystem()) return runCommand('ping', ['-c', '3', '-W', '0.5', ip]).catch((error) => knock(ip, error))
  return runCommand('ping', [...(isMac() ? ['-c', '3', '-W', '500'] : ['-n', '3', '-w', '500']), ip])
}

/** Small Linux systems have no ping. There any TCP answer, even a refusal, shows that the host is up. */
async function knock(ip: string, error: NodeJS.ErrnoException) {
  if (error.code !== 'ENOENT') throw error
  await telnetIpPort(ip, ConnectionConstants.connectionServerPort, IDLE_MS).catch((failure) => {
    if (failure.code !== 'ECONNREFUSED') throw failure
  })
}

type Settle = (error?: Error | null) => void

function openSocket(host: string, port: number, settle: Settle) {
  const socket = connect({ host, port, timeout: IDLE_MS })
  socket.on('connect', () => {
    settle()
    socket.destroy()
  })
  socket.on('error', settle)
  // The caller's overall time-out reports this case.
  socket.on('timeout', () => socket.destroy())
  return () => socket.destroy()
}

function runTelnet(ip: string, port: number, settle: Settle) {
  const telnet = startProgram(PathUtil.getTelnetPath(), [ip, String(port)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
  })
  telnet.on('error', settle)
  telnet.on('exit', (code) => settle(code ? new Error(`telnet ended with ${code}`) : null))
  telnet.stdin?.on('error', () => {})
  telnet.stdin?.end(TELNET_CLOSE)
  return () => void telnet.kill()
}

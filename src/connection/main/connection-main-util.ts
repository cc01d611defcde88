/**
 * Facts of the computer that connecting needs: its name and addresses, whether Bluetooth and WLAN connections are
 * offered on it, and whether it reaches a phone's address.
 */
import { connect, isIPv4 } from 'node:net'
import os from 'node:os'
import { PathUtil } from '@/base/main/paths'
import { runCommand, startProgram } from '@/platform/main/commands'
import { facts, isMac, isRealSystem } from '@/platform/main/facts'
import type { ComputerFacts } from '../common/main-channels'

/** In ms. */
export const COMPUTER_TIMES = {
  hostName: 200,
  telnet: 5000,
  /** Without a word from the other side. */
  idleSocket: 1000,
}

const MAX_NAME = 100
const LOWEST_RELEASE = 10
const LOOPBACK = /^(?:Loopback Pseudo-Interface|lo0?$)/
/** Closes the telnet program's connection as soon as it is there. */
const TELNET_CLOSE = '\x1dclose\r'

const log = (message: string, error?: unknown) => globalThis.__log?.info(`[connction-manager]${message}`, error)

export class ConnectionMainUtil {
  static #instance: ConnectionMainUtil | undefined

  static getInstance(): ConnectionMainUtil {
    if (!ConnectionMainUtil.#instance) {
      ConnectionMainUtil.#instance = new ConnectionMainUtil()
      ConnectionMainUtil.#instance.init()
    }
    return ConnectionMainUtil.#instance
  }

  #state: ComputerFacts = { arch: '', cpuModel: '', platform: '', version: '' }
  #isSupportBleOrWlanConnect = false
  #pcHostName = ''

  init() {
    this.getPlatformVersion()
    setTimeout(() => void this.queryHostName(), COMPUTER_TIMES.hostName)
  }

  getPlatformVersion(): ComputerFacts {
    const { arch, cpuModel, platform, release } = facts
    this.#state = { arch, cpuModel, platform, version: release }
    this.#isSupportBleOrWlanConnect = !cpuModel.includes('Snapdragon') && Number.parseInt(release, 10) >= LOWEST_RELEASE
    log(JSON.stringify(this.#state))
    log(`[config connection] isSupportBleOrWlanConnect: ${this.#isSupportBleOrWlanConnect}`)
    return this.#state
  }

  getIsSupportBleOrWlanConnect = () => this.#isSupportBleOrWlanConnect
  getConnectedState = () => this.#state
  getHostName = () => this.#pcHostName

  async queryHostName() {
    if (isMac()) {
      this.#pcHostName = os.hostname().replace(/\.local$/, '')
      try {
        this.#pcHostName = (await runCommand('scutil', ['--get', 'ComputerName'])).trim() || this.#pcHostName
      } catch (error) {
        log('darwin getHostName error: ', error)
      }
      return
    }
    try {
      const name = (await runCommand('cmd', ['/c', 'hostname'], { encoding: 'gb18030' })).trim()
      if (name.length <= MAX_NAME) this.#pcHostName = name
      else log(`win hostname abnormal: ${name}`)
    } catch (error) {
      log('win getHostName error: ', error)
    }
  }

  /** The first IPv4 address of each network interface. */
  getLocalhostIp(): os.NetworkInterfaceInfo[] {
    try {
      return Object.entries(os.networkInterfaces())
        .filter(([name]) => !LOOPBACK.test(name))
        .flatMap(([, addresses]) => addresses?.find(({ family }) => family === 'IPv4') ?? [])
    } catch (error) {
      log('getLocalhostIp error: ', error)
      return []
    }
  }

  /** Three echo requests, each with half a second for its reply. */
  async pingIp(ip: string): Promise<string> {
    if (!isIPv4(ip)) throw new Error(`no address: ${ip}`)
    log(`ping ${ip}`)
    try {
      const output = await runCommand('ping', [...pingSwitches(), ip])
      log(`ping ${ip} succeeded`)
      return output
    } catch (error) {
      log(`ping ${ip} failed: `, error)
      throw error
    }
  }

  /** Completes when the port takes a connection, which is closed at once. */
  telnetIpPort(ip: string, port: number, timeout = COMPUTER_TIMES.telnet): Promise<unknown> {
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
}

type Settle = (error?: Error | null) => void

function openSocket(host: string, port: number, settle: Settle) {
  const socket = connect({ host, port, timeout: COMPUTER_TIMES.idleSocket })
  socket.on('connect', () => {
    settle()
    socket.destroy()
  })
  socket.on('error', settle)
  // The time-out of the whole question decides.
  socket.on('timeout', () => socket.destroy())
  return () => socket.destroy()
}

function runTelnet(ip: string, port: number, settle: Settle) {
  const telnet = startProgram(PathUtil.getTelnetPath(), [ip, String(port)], { stdio: ['pipe', 'ignore', 'ignore'] })
  telnet.on('error', settle)
  telnet.on('exit', (code) => settle(code ? new Error(`telnet ended with ${code}`) : null))
  telnet.stdin?.on('error', () => {})
  telnet.stdin?.end(TELNET_CLOSE)
  return () => void telnet.kill()
}

/** Each system's ping has switches of its own, and the system that the program takes itself for may not be the real one. */
function pingSwitches(): string[] {
  if (!isRealSystem()) return ['-c', '3', '-W', '0.5']
  return isMac() ? ['-c', '3', '-W', '500'] : ['-n', '3', '-w', '500']
}

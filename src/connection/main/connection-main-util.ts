/**
 * Facts of the computer that connecting needs: its name and addresses, whether Bluetooth and WLAN connections are
 * offered on it, and whether it reaches a phone's address.
 */
import os from 'node:os'
import { runCommand } from '@/platform/main/commands'
import { facts, isMac } from '@/platform/main/facts'
import type { ComputerFacts } from '@/protocol/common/main-channels'
import { log } from './computer-log'
import { pingIp, telnetIpPort } from './reach'

/** The host name is read this long after the start. */
const HOST_NAME_MS = 200
const MAX_NAME = 100
const LOWEST_RELEASE = 10
const LOOPBACK = /^(?:Loopback Pseudo-Interface|lo0?$)/

export class ConnectionMainUtil {
  private static instance: ConnectionMainUtil | undefined

  static getInstance(): ConnectionMainUtil {
    if (!ConnectionMainUtil.instance) {
      ConnectionMainUtil.instance = new ConnectionMainUtil()
      ConnectionMainUtil.instance.init()
    }
    return ConnectionMainUtil.instance
  }

  private state: ComputerFacts = { arch: '', cpuModel: '', platform: '', version: '' }
  private isSupportBleOrWlanConnect = false
  private pcHostName = ''

  init() {
    this.getPlatformVersion()
    setTimeout(() => void this.queryHostName(), HOST_NAME_MS)
  }

  getPlatformVersion(): ComputerFacts {
    const { arch, cpuModel, platform, release } = facts
    this.state = { arch, cpuModel, platform, version: release }
    this.isSupportBleOrWlanConnect = !cpuModel.includes('Snapdragon') && Number.parseInt(release, 10) >= LOWEST_RELEASE
    log(JSON.stringify(this.state))
    log(`[config connection] isSupportBleOrWlanConnect: ${this.isSupportBleOrWlanConnect}`)
    return this.state
  }

  getIsSupportBleOrWlanConnect = () => this.isSupportBleOrWlanConnect
  getConnectedState = () => this.state
  getHostName = () => this.pcHostName

  async queryHostName() {
    if (isMac()) {
      this.pcHostName = os.hostname().replace(/\.local$/, '')
      try {
        this.pcHostName = (await runCommand('scutil', ['--get', 'ComputerName'])).trim() || this.pcHostName
      } catch (error) {
        log('darwin getHostName error: ', error)
      }
      return
    }
    try {
      const name = (await runCommand('cmd', ['/c', 'hostname'], { encoding: 'gb18030' })).trim()
      if (name.length <= MAX_NAME) this.pcHostName = name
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

  pingIp = pingIp
  telnetIpPort = telnetIpPort
}

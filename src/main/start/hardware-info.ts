/** Gathers what the computer is made of, for the reports of the main window's page. */
import os from 'node:os'
import type { HardwareInfo } from '@/base/common/stored-values'
import { Storage } from '@/base/common/storage'
import { runCommand } from '@/platform/main/commands'
import { displays } from '@/platform/main/displays'
import { facts, isMac } from '@/platform/main/facts'

export async function storeHardwareInfo() {
  const info: HardwareInfo = {}
  try {
    const { workArea, scaleFactor } = displays.primary
    Object.assign(info, { workAreaSize: `${workArea.width} x ${workArea.height}`, scaleFactor })
    if (isMac()) await gatherOnMac(info)
    else await gatherOnWindows(info)
  } catch (error) {
    // What is known so far is stored all the same.
    __log.error('hardware info error: ', error)
  }
  Storage.setItem('hardwareInfo', info)
  const { brand, model, chipset, workAreaSize, scaleFactor, diskInfo, cpus, graphics, totalMemory, osVersion } = info
  __log.info(
    `电脑品牌：${brand}, 电脑型号：${model}, 显卡信息：${chipset}, 屏幕分辨率：${workAreaSize}, 屏幕缩放比：${scaleFactor}`,
  )
  __log.info(
    `硬件信息:${diskInfo}, cpus:${cpus}, 显卡信息:${graphics}, 内存信息:${totalMemory}, 操作系统版本:${osVersion}, `,
  )
}

async function gatherOnMac(info: HardwareInfo) {
  const afterColon = (text: string) => text.slice(text.indexOf(':') + 1).trim()
  info.brand = 'Apple'
  info.model = afterColon(await runCommand('sysctl', ['hw.model']))
  const listing = await runCommand('system_profiler', ['SPDisplaysDataType'])
  info.chipset = afterColon(listing.split('\n').find((line) => line.includes('Chipset')) ?? '')
}

async function gatherOnWindows(info: HardwareInfo) {
  const ask = async (...query: string[]) => lines(await runCommand('wmic', query))
  info.brand = (await ask('computersystem', 'get', 'manufacturer'))[1]
  info.model = (await ask('computersystem', 'get', 'model'))[1]
  info.chipset = (await ask('path', 'win32_VideoController', 'get', 'name'))[1]
  info.cpus = JSON.stringify(facts.cpuModel)
  info.graphics = info.chipset
  info.totalMemory = os.totalmem()
  info.diskInfo = (await ask('logicaldisk', 'get', 'caption')).slice(1).join(' ')
  info.osVersion = facts.platform
}

const lines = (text: string) =>
  text
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)

/** Some hosting pages offer a packer that adds facts of the device to a report. This program's windows have none. */
import { log } from '../log'
import type { MergedReport, RemoteConfig } from '../records'
import { eventConfigOf, state } from '../state'

export interface Parcel {
  address: string
  body: string
  /** The body is encrypted already. */
  isSealed?: boolean
}

interface Packer {
  /** Takes and returns JSON. */
  packPostString(body: string, args: string): string
}

const packer = (globalThis as { report?: Packer }).report
export const hasPulsa = typeof packer?.packPostString === 'function'

export function withPath(address: string, name: keyof RemoteConfig['paths']): string {
  const { paths } = state.cfg.remote
  return address.replace(paths.reportPath, () => paths[name])
}

/** Undefined when there is no packer, nothing for it to add, or no usable reply. */
export function packByHost(address: string, report: MergedReport): Parcel | undefined {
  if (!packer || !hasPulsa) return undefined
  try {
    const eventArgs = eventConfigOf(report.evts[0]!.eid)?.eventArgs ?? []
    const args = [...(state.cfg.remote.module.args ?? []), ...eventArgs.map((name) => `#@#${name}`)]
    if (!args.length) return undefined
    const reply = packer.packPostString(JSON.stringify({ jssdk: report }), JSON.stringify(args))
    const { key, data: body, ver } = JSON.parse(reply) as { key?: string; data?: string; ver?: string }
    if (!body) return undefined
    if (key) return { address: `${withPath(address, 'encryptReportPathV2')}&key=${key}`, body, isSealed: true }
    if (ver === '3') return { address: withPath(address, 'encryptReportPathV3'), body, isSealed: true }
    if (ver === '4') return { address: withPath(address, 'encryptReportPathV5'), body }
  } catch (error) {
    log.warn('与sdk通讯出错', error)
  }
  return undefined
}

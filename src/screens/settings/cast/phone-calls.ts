/**
 * What the settings ask of a phone's connection server: the sound of its apps, its background apps, and privacy while
 * it is mirrored. No call rejects: a failure is logged, and gives an empty list or undefined.
 */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { WebsocketManager } from '@/connection/attempt/websocket-manager'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { addressOf } from '@/connection/device/phone-server'
import { httpClient } from '@/connection/services/http-client'
import { storedSwitch } from '@/data/common/stored-switches'

const TIMEOUT_MS = 4000

export interface AudioApp {
  pkg: string
  appName: string
  /** A PNG picture in base64. */
  icon: string
  mute: boolean
}

export interface BackgroundApp {
  package: string
  icon: string
  foreground: boolean
}

export const iconAddress = ({ icon }: { icon: string }) => `data:image/png;base64,${icon}`

export async function getAppAudioList(): Promise<AudioApp[]> {
  return listOf<AudioApp>(await ask('getAppList', '/app_audio_request')) ?? []
}

export function updateAppAudioList({ appName, mute }: Pick<AudioApp, 'appName' | 'mute'>, audioSplitter: boolean) {
  const query = `audioSplitter=${audioSplitter}&appName=${encodeURIComponent(appName)}&mute=${mute}`
  return ask('updateAppAudioList', `/update_app_audio_request?${query}`)
}

export async function getAppTaskList() {
  return listOf<BackgroundApp>(await ask('getAppTaskList', '/app_task_request', 'getAppList'))
}

/** The phone closes every background app but the given ones, and answers with those that are left. */
export async function sendClearApp(kept: readonly Pick<BackgroundApp, 'package'>[]) {
  const pkgs = kept.map((app) => encodeURIComponent(app.package)).join(',')
  return listOf<BackgroundApp>(await ask('sendClearApp', `/app_task_kill?pkgs=${pkgs}`))
}

/** Tells every connected device whether its mirrored picture is protected. */
export async function sendPrivacyProtectState() {
  const path = `/send_privacy_protect_state?privacyProtect=${storedSwitch('mirrorPrivacyProtect')}`
  const requests = MobileDeviceManager.getConnectDeviceList().map(({ device }) => get(addressOf(device) + path))
  const failure = (await Promise.allSettled(requests)).find((result) => result.status === 'rejected')
  if (failure) logFailure('sendPrivacyProtectState', failure.reason)
}

/** Asks the device that connected or was selected last. */
function ask(tag: string, path: string, requestTag = tag): Promise<unknown> {
  const url = WebsocketManager.getInstance().getBaseUrl + path
  commonLog(`[${requestTag}] url is ${url}`)
  return get(url).catch((error) => logFailure(tag, error))
}

async function get(url: string): Promise<unknown> {
  const client = await httpClient()
  return (await client.get(url, { timeout: TIMEOUT_MS, validateStatus: (status) => status === 200 })).data
}

function listOf<T>(answer: unknown): T[] | undefined {
  return Array.isArray(answer) ? answer.filter((entry) => entry && typeof entry === 'object') : undefined
}

function logFailure(tag: string, error: unknown) {
  commonLog(`[${tag}] catch error: ${errorText(error)}`)
}

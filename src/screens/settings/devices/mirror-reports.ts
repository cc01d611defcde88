/** While a settings page is there, it keeps what the mirroring program reports, for that program's next start. */
import { onScopeDispose } from 'vue'
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { MobileDeviceManager } from '@/connection/device/device-registry'

/** By the program's message: the `Storage` key, and the name that stands before the stored value. */
const STORED_AS = {
  pixels: ['screen', 'pixels'],
  top_mirror_window: ['top_mirror_window', 'top_mirror_window'],
  audio_setting_screen: ['no_audio', 'no_audio'],
} as const

const valueIn = (payload: string) => (getJsonParse(payload) as { value?: unknown }).value ?? payload

export function useMirrorReports(...messages: (keyof typeof STORED_AS)[]) {
  const program = MobileDeviceManager.getConnectMobileDevice()?.quorScreenServer
  if (!program) return
  for (const message of messages) {
    const [key, name] = STORED_AS[message]
    const stop = program.on(message, (payload) => {
      const value = message === 'audio_setting_screen' ? payload : valueIn(payload)
      commonLog(`get ${name} data: ${value}`)
      Storage.setItem(key, `${name}:${value}`)
    })
    onScopeDispose(stop)
  }
}

/** Adds the properties that every component has, beside those of the kit, the texts and the reports. */
import type { App } from 'vue'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { getISMainWindow } from '@/base/page'

declare module 'vue' {
  interface ComponentCustomProperties {
    /** Absent on the desktop. */
    $isWeb?: true
    $isMainWindow: boolean
    $storage: typeof Storage
  }
}

export function addPageMembers(app: App) {
  const members = app.config.globalProperties
  if (isWeb) members.$isWeb = true
  members.$isMainWindow = getISMainWindow()
  members.$storage = Storage
}

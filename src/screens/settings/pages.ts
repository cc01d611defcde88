/**
 * `settingPages`: the pages of the settings dialog, each loaded when it is first chosen. A page with sub-pages declares
 * the prop `currentRoute`, and has their nodes in `routeSetting`.
 */
import { defineAsyncComponent, h, type Component } from 'vue'
import { useCommonStore } from '@/state/common-store'
import VEmpty from '@/ui-kit/basics/VEmpty.vue'
import LoadingMask from '@/ui-kit/feedback/LoadingMask.vue'

type Load = () => Promise<{ default: Component }>

const page = (load: Load) => defineAsyncComponent(load)

/** Shows and saves settings of the account, which may take a while to read: another program can lock their database. */
const accountPage = (load: Load) =>
  defineAsyncComponent({
    loader: async () => (await Promise.all([load(), useCommonStore().settingsRead()]))[0],
    loadingComponent: () => h(LoadingMask, { backgroundColor: 'transparent' }),
    // In Chinese like the pages themselves. The next time such a page is opened, the settings are read again.
    errorComponent: () => h(VEmpty, { type: 'file', text: '设置读取失败，请稍后再试', lang: 'zh-CN' }),
  })

const Sync = accountPage(() => import('./sync/Sync.vue'))

/** @public */
export const settingPages: Record<string, Component | undefined> = {
  Common: page(() => import('./general/Common.vue')),
  pcScreen: page(() => import('./mirroring/PcScreen.vue')),
  AudioSetting: page(() => import('./audio/AudioSetting.vue')),
  ScreenRecord: page(() => import('./recording/ScreenRecord.vue')),
  highLightPlayback: page(() => import('./recording/HighLightPlayback.vue')),
  BackClear: page(() => import('./cleaning/BackClear.vue')),
  Feedback: page(() => import('./feedback/Feedback.vue')),
  Calendar: accountPage(() => import('./calendar/Calendar.vue')),
  Sync,
  Account: Sync,
  webScreen: page(() => import('./web-screen/WebScreen.vue')),
  Note: accountPage(() => import('./notes/Note.vue')),
  Menu: page(() => import('./dialog/Menu.vue')),
  Renew: page(() => import('./version/Renew.vue')),
}

/** A page's name is its key, or its key with a capital first letter. */
export const findPage = (key: string) => settingPages[key] ?? settingPages[key.charAt(0).toUpperCase() + key.slice(1)]

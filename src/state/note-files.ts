/** Joins the files of notes (`data/files/`) to the page: they lie below the stores, and need a few things from them. */
import type { Feature } from '@/base/feature'
import { setFileSettings } from '@/data/files/file-settings'
import { waitForOwnLogin } from './browser-login'
import { useCommonStore } from './common-store'

export default {
  prepare: () =>
    setFileSettings({
      storageDir: () => useCommonStore().appInfo.storageDir ?? '',
      isOnline: () => useCommonStore().netStatus,
      openId: () => useCommonStore().userInfo.openId,
      ownLogin: waitForOwnLogin,
    }),
  start: () => import('@/data/files/file-manager'),
} satisfies Feature

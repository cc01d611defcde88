/** `AvatarManager`: keeps the small picture of the logged-in user as a file, and tells the screens where it is. */
import { ref } from 'vue'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { programFacts } from '@/base/program'
import { localAddress } from '@/platform/common/local-address'

const ANNOUNCE_AFTER_MS = 200

/** The first screen only needs `avatarAddress`. */
const loadFiles = () => import('@/platform/files')

function pathInData(...names: string[]): string {
  const { appData, pathSeparator } = programFacts()
  return [appData, 'halvorn', 'data', ...names].join(pathSeparator)
}

const avatarPath = () => pathInData('small-avatar.png')

/** Counts the pictures that have been downloaded: all have the same path, and pages would go on showing the first. */
const pictures = ref(0)

/** A `Delete` cancels the running downloads, which would bring the picture back. */
let downloads = new AbortController()

export const AvatarManager = {
  async getSmallAvatarPath(): Promise<string> {
    const files = await loadFiles()
    if (!(await files.exists(pathInData()))) {
      commonLog('[AvatarManager] getSmallAvatarPath dirPath absent')
      await files.makeFolder(pathInData())
    }
    return avatarPath()
  },

  /** Never rejects. Downloads may overlap: each gives the file its name only once it is complete. */
  async Download(address: string) {
    const { signal } = downloads
    try {
      const { downloadFile } = await import('@/data/files/folder-download')
      await downloadFile(address, await AvatarManager.getSmallAvatarPath(), signal)
    } catch (error) {
      return commonLog(`[AvatarManager] download error:${errorText(error)}`, 'error')
    }
    setTimeout(() => {
      commonLog('[AvatarManager] downloaded')
      if (signal.aborted) return
      pictures.value++
      eventBus.emit(EVENT_BUS_ENUM.SET_LOCAL_SMALL_AVATAR, avatarPath())
    }, ANNOUNCE_AFTER_MS)
  },

  async Delete() {
    downloads.abort()
    downloads = new AbortController()
    try {
      await (await loadFiles()).remove(avatarPath())
    } catch (error) {
      commonLog(`delete Avatar error:${errorText(error)}`, 'error')
    }
    eventBus.emit(EVENT_BUS_ENUM.CLEAR_LOCAL_SMALL_AVATAR)
  },

  async checkAvatar(address: string) {
    const file = await (await loadFiles()).stat(avatarPath())
    if (file?.size) return commonLog(`checkAvatar exists:${avatarPath()}`)
    commonLog(file ? 'avatar damage' : 'avatar absent', 'error')
    await AvatarManager.Download(address)
  },
}

/** For an image's `src`: the local file, else the account's `smallAvatar`, which is a path too after a restart. */
export function avatarAddress(localPath: string, smallAvatar = ''): string {
  const source = localPath || smallAvatar
  if (!source || /^(https?|data):/.test(source)) return source
  // Without the path's first "/", which the address has already.
  const address = localAddress(source.slice(source.indexOf('/') + 1))
  return pictures.value ? `${address}?${pictures.value}` : address
}

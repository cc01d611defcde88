/** Saves data for the user: where they choose on the desktop, as a download in a browser. */
import { isWeb } from '@/base/common/build'
import { safeFileName } from '@/base/program'
import * as files from '@/platform/files'
import { adownload } from './conversions'

/** The browser needs the address until its download has begun. */
const ADDRESS_LIFE_MS = 60_000

export async function saveAs(data: Blob, name: string) {
  if (isWeb) {
    const url = URL.createObjectURL(data)
    adownload(url, name)
    setTimeout(() => URL.revokeObjectURL(url), ADDRESS_LIFE_MS)
    return
  }
  const path = await files.chooseSavePath(safeFileName(name))
  if (path) await files.write(path, data)
}

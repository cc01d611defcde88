/** Temporary copies of local files, for the editor's plug-ins. The web build has no folder for them. */
import { extname } from '@/base/browser-path'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { fixPCFilePath, programFacts } from '@/base/program'
import * as files from '@/platform/files'
import { serial } from './common/file-names'
import { sourcePath } from './source-path'

/** In the program's own folder: all users of the computer may share the system's one for temporary files. */
const FOLDER_NAME = 'temp/com.quor.brolane'
const LARGEST_SERIAL = 100_000

const log = (...pieces: string[]) => commonLog(pieces.join('#'))

export class TempFile {
  readonly tempDirPath = isWeb ? '' : findFolder()
  private readonly copies = new Map<string, string>()

  /** Resolves with the path of a fresh copy, or with the source itself when it can't be copied. @public */
  async add(source: string, kind: 'url' | 'base64' = 'url'): Promise<string | undefined> {
    if (!this.tempDirPath) return undefined
    if (kind === 'base64') return source
    const from = sourcePath(source)
    const copy = `${this.tempDirPath}/temp_${Date.now()}_${serial(LARGEST_SERIAL)}${extname(from)}`
    this.copies.set(source, copy)
    log('tempFile-add-url:', 'originUrl:', source, 'srcUrl:', from, 'outputPath:', copy)
    try {
      await files.copy(from, copy)
      return copy
    } catch (error) {
      log('tempFile-add-error:', errorText(error))
      return source
    }
  }

  /** @public */
  getPath(source: string): string | undefined {
    return isWeb ? source : this.copies.get(source)
  }

  /** Empties the folder, which all instances share. @public */
  async clear(): Promise<boolean> {
    if (!this.tempDirPath) return false
    try {
      await files.remove(this.tempDirPath, { recursive: true })
      await files.makeFolder(this.tempDirPath)
      return true
    } catch (error) {
      log('tempFile-clear-error:', errorText(error))
      return false
    }
  }
}

function findFolder(): string {
  const { userData } = programFacts()
  if (!userData) {
    log('tempFile get-tempDirPath-error:', 'the data folder is unknown')
    return ''
  }
  const folder = `${fixPCFilePath(userData)}/${FOLDER_NAME}`
  log('tempFile tempDirPath:', folder)
  return folder
}

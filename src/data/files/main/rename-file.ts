/** `renameFile` of the local file store, for the main process. */
import { sep } from 'node:path'
import { safeFileName } from '@/base/main/file-name'
import { rename, stat } from '@/platform/main/files/disk'
import { renameStoredFile } from '../common/rename-file'

const fixPCFilePath = (path: string) => path.replaceAll(sep, '/')

export const renameFile = (path?: string, name?: string) =>
  renameStoredFile({ stat, rename, safeFileName, fixPCFilePath }, path, name)

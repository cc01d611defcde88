/** Writes files so that they appear only when complete, and makes file names from outside safe. */
import { isWindows } from '@/platform/main/facts'
import { plainFileName } from '../common/file-name'

export { completeFile } from '@/platform/main/temporary-paths'

export const safeFileName = (given: string) => plainFileName(given, isWindows())

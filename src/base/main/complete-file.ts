/** Files that are there only when they are complete, and names from outside that are safe to give to one. */
import { isWindows } from '@/platform/main/facts'
import { plainFileName } from '../common/file-name'

export { completeFile } from '@/platform/main/temporary-paths'

export const safeFileName = (given: string) => plainFileName(given, isWindows())

/** Makes names from outside safe to give to a file of this system. */
import { isWindows } from '@/platform/main/facts'
import { plainFileName } from '../common/file-name'

export const safeFileName = (given: string) => plainFileName(given, isWindows())

/** The system that the page's program runs on, and its folders. The main process is asked once, on first use. */
import { lookUp } from '@/platform/channels'
import { plainFileName } from './common/file-name'
import type { ProgramFacts } from './common/program-facts'

/** The facts of the web build, which has no folders. */
const unknown: ProgramFacts = {
  platform: 'win32',
  pathSeparator: '/',
  documents: '',
  appData: '',
  userData: '',
  pages: '',
}
let known: ProgramFacts | undefined

export function programFacts(): ProgramFacts {
  known ??= lookUp('program/facts') as ProgramFacts | undefined
  return known ?? unknown
}

export const getPlatformSlash = () => programFacts().pathSeparator

/** A file's path with forward slashes only, as the program's records hold it. */
export function fixPCFilePath(path: string): string {
  return getPlatformSlash() === '\\' && path ? path.replaceAll('\\', '/') : path
}

/** The last part of a name from outside, made a valid file name for this system. */
export const safeFileName = (given: string) => plainFileName(given, programFacts().platform === 'win32')

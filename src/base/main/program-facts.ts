/** Answers a page's questions about the system and its folders. */
import { sep } from 'node:path'
import '@/base/common/program-facts'
import { appPaths } from '@/platform/main/app-paths'
import { answerAtStart, handle } from '@/platform/main/channels'
import { facts } from '@/platform/main/facts'
import { getArchModule } from './processor'

export function answerProgramFacts() {
  answerAtStart('program/facts', () => ({
    platform: facts.platform,
    pathSeparator: sep,
    documents: appPaths.documents,
    appData: appPaths.appData,
    userData: appPaths.userData,
    pages: appPaths.pages,
  }))
  handle('program/architecture', getArchModule)
}

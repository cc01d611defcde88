/** Answers a page's question for the system and its folders. */
import { sep } from 'node:path'
import '@/base/common/program-facts'
import { appPaths } from '@/platform/main/app-paths'
import { answerLookup } from '@/platform/main/channels'
import { facts } from '@/platform/main/facts'

export function answerProgramFacts() {
  answerLookup('program/facts', () => ({
    platform: facts.platform,
    pathSeparator: sep,
    documents: appPaths.documents,
  }))
}

/** The program's texts for what the main process says by itself, in message windows. Pages look theirs up in `texts.ts`. */
import type home from '@/lang/en_US/home.json'
import { UserError } from '@/platform/main/user-error'
import { isKnownLanguage } from '../common/languages'
import { Storage } from '../common/storage'
import { systemRegion } from './first-language'

/** The text in the language that the user has chosen, or in the system's when a start has failed too early to know it. */
export async function textOf(key: keyof typeof home): Promise<string> {
  const chosen = Storage.getItem('currentLanguage') ?? ''
  const language = isKnownLanguage(chosen) ? chosen : systemRegion()
  const { default: texts } = await import(`../../lang/${language}/home.json`)
  return texts[key]
}

export async function explain(error: Error): Promise<string> {
  if (!(error instanceof UserError)) return error.message
  return (await textOf(error.text)).replace('{0}', () => error.detail)
}

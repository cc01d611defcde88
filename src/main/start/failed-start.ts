/** Tells the user why the program can't start. No page is there to do it, nor the store with the user's own language. */
import { systemRegion } from '@/base/main/first-language'
import { showErrorBox } from '@/platform/main/error-box'
import { StartFailure } from '@/platform/main/start-failure'

export const tellFailedStart = async (error: Error) => showErrorBox(await explain(error))

export async function explain(error: Error): Promise<string> {
  if (!(error instanceof StartFailure)) return error.message
  const { default: texts } = await import(`../../lang/${systemRegion()}/home.json`)
  return texts[error.text].replace('{0}', () => error.folder)
}

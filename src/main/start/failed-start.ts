/** Tells the user why the program can't start. No page is there to do it. */
import { explain } from '@/base/main/texts'
import { showErrorBox } from '@/platform/main/error-box'

export const tellFailedStart = async (error: Error) => showErrorBox(await explain(error))

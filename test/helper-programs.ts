/** Lets stand-ins play the native helper programs of a whole program, and gives them their commands. */
import { resolve } from 'node:path'
import { helperPrograms } from '../stand-ins/helpers/programs.ts'

/** For the program's environment. */
export const HELPER_STAND_INS = { TOLVANE_HELPER_STAND_IN: resolve('stand-ins/helper-program.ts') }

/** As `npm run stand-in NAME ...`. Rejects when the helper doesn't run. */
export async function tellHelper<T>(name: string, ...words: string[]): Promise<T> {
  const url = `http://127.0.0.1:${helperPrograms[name]!.controlPort}/`
  const response = await fetch(url, { method: 'POST', body: JSON.stringify(words) })
  const text = await response.text()
  if (!response.ok) throw new Error(text)
  return text === 'done' ? (undefined as T) : JSON.parse(text)
}

export const isRunning = (name: string) =>
  tellHelper(name, 'state').then(
    () => true,
    () => false,
  )

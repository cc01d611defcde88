/** The phone's `am` command: starts activities and services, and says in words whether that worked. */
import { shellWord } from './shell-word'

export interface Intent {
  action?: string
  /** Of a service or activity: package, "/" and class. */
  component?: string
  flags?: number
  extras?: Record<string, string | number>
}

export function intentArguments({ action, component, flags, extras = {} }: Intent): string {
  const words: string[] = []
  if (action !== undefined) words.push('-a', shellWord(action))
  if (component !== undefined) words.push('-n', shellWord(component))
  if (flags !== undefined) words.push('-f', shellWord(flags))
  for (const [name, value] of Object.entries(extras)) {
    words.push(typeof value === 'number' ? '--ei' : '--es', shellWord(name), shellWord(value))
  }
  return words.join(' ')
}

/** Throws with the reason that `am` printed. It always prints something, so empty output means the phone has left. */
export function checkStarted(output: string) {
  const reason = /^(?:Error: |(?=Exception occurred|java\.lang\.))(.*)$/m.exec(output)?.[1]
  if (reason !== undefined) throw new Error(reason.trim())
  if (!/^Starting/m.test(output)) throw new Error(output.trim() || 'The phone has not answered')
}

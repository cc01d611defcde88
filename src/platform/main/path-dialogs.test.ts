/*
 * Runs the Windows and macOS dialogs on any system: the platform is mocked, and a recorded answer
 * stands in for the program while its arguments are captured.
 */
import { onTestFinished, expect, test, vi } from 'vitest'
import { askForPath } from './path-dialogs'
import { answerCommand } from './recorded-commands'

/** Has the question asked as on another system, and returns what the command's arguments were. */
async function ask(platform: NodeJS.Platform, program: string, reply: string | Error) {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform)
  onTestFinished(() => void vi.restoreAllMocks())
  let given: string[] = []
  onTestFinished(
    answerCommand(program, (args) => {
      given = args
      return reply
    }),
  )
  const path = await askForPath({ kind: 'save', title: 'Export', name: NAME })
  return { path, given }
}

/**
 * PowerShell takes `’` for a closing quote, so inside a quoted script text this name would run
 * `calc`.
 */
const NAME = 'a’;calc;’b.pdf'
/**
 * On Linux code 1 means cancelled; here it must reach the caller.
 */
const failure = Object.assign(new Error('a syntax error'), { code: 1 })

test.each([
  ['win32', 'powershell'],
  ['darwin', 'osascript'],
] as const)(
  "on %s a file's name never becomes part of the script, and a failure is no cancel",
  async (platform, program) => {
    const { path, given } = await ask(platform, program, 'C:\\a.pdf\r\n')
    expect(path).toBe('C:\\a.pdf')
    // The name may be an argument of its own, as for `osascript`, but no part of another.
    expect(given.filter((arg) => arg !== NAME).join()).not.toContain('calc')
    expect((await ask(platform, program, '')).path).toBeUndefined()
    await expect(ask(platform, program, failure)).rejects.toThrow('a syntax error')
  },
)

/** Shows a notification on macOS through the system's script runner, which tells nothing of a click on it. */
import { runCommand } from './commands'

// The texts come from a phone: they travel as arguments, never inside the script.
const SCRIPT = ['on run {heading, message}', 'display notification message with title heading', 'end run']

export async function showMacNotification(title: string, body: string) {
  try {
    await runCommand('osascript', [...SCRIPT.flatMap((line) => ['-e', line]), '--', title, body])
  } catch (error) {
    globalThis.__log?.error('The notification could not be shown: ', error)
  }
}

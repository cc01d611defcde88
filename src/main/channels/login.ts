/** Gives the login page the cookies that the program's browser holds for the account service. */
import '@/base/common/app-channels'
import { handle } from '@/platform/main/channels'
import { fetchWebviewCookie } from '@/platform/main/cookies'

export function answerLoginPage() {
  handle('Login-DomReady', (_sender, { url }) => fetchWebviewCookie(url))
}

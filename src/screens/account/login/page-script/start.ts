/** The entry of the login page script, which is bundled by itself; see `getPreloadPath`. */
import { connectToHost } from '@/platform/embedded-guest'
import { watchLoginPage, type LoginPageData } from './login-page'

const host = connectToHost<LoginPageData>()
if (host) watchLoginPage(host)

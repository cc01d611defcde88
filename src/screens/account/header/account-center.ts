/** Opens the account service's personal centre in the browser. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { programFacts } from '@/base/program'
import { openBrowser } from '@/base/system-calls'
import { t } from '@/base/texts'
import { ApiConfig } from '@/data/api-config'
import { HOST_ENUM } from '@/data/common/address-tables'
import { accountApi, failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { reportButton } from '../reports'

/**
 * A missing address and a thrown error end in the same toast, so the user gets an answer either
 * way and the caller needs no catch.
 */
export async function toAccountCenter() {
  try {
    const url = isWeb ? webAddress() : await transferAddress()
    if (url && !isWeb && programFacts().platform === 'win32') commonLog('[windows]openBrowser')
    if (url) openBrowser(url)
    else $message.error(t('config.server-exception'))
    // Reached whether or not an address was found; a thrown error skips it.
    reportButton({ pc: 2, web: 1 })
  } catch (error) {
    commonLog(`toAccountCenter error:${failureText(error)}`, 'error')
    $message.error(t('config.server-exception'))
  }
}

function webAddress(): string {
  const servers = ApiConfig.getInstance()
  const { webAccountCenterUrl, accountCenterUrl } = servers.currentRuntimeConfig
  // The production host has an address of its own for the web build; every other host shares the
  // desktop's.
  return servers.getCurrentHost() === HOST_ENUM.PROD_ENV ? webAccountCenterUrl : accountCenterUrl
}

/** The system's browser isn't logged in, so the address carries a token. The site takes the values unencoded. */
async function transferAddress(): Promise<string | undefined> {
  // The fallback to {} turns an empty reply into a missing token instead of a destructuring error.
  const { token } = (await accountApi.getTokenByQuorTokenAndOpenid()) ?? {}
  // Undefined sends the caller to its error toast, so no address is opened without a token.
  if (!token) return undefined
  const { accountTokenShareUrl, pcClientId, accountCenterUrl } = ApiConfig.getInstance().currentRuntimeConfig
  const { openId } = useCommonStore().userInfo
  return `${accountTokenShareUrl}?token=${token}&clientId=${pcClientId}&openid=${openId}&redirectUri=${accountCenterUrl}`
}

/** Where the web build's page goes when nobody is logged in any more. */
import { isWeb } from '@/base/common/build'

export async function skipWebSite() {
  if (!isWeb) return
  const [{ ApiConfig }, { HOST_ENUM }] = await Promise.all([
    import('@/data/api-config'),
    import('@/data/common/address-tables'),
  ])
  const servers = ApiConfig.getInstance()
  // The next account of this browser tab must find nothing of this one's.
  sessionStorage.clear()
  const isProduction = servers.getCurrentHost() === HOST_ENUM.PROD_ENV
  location.replace((isProduction && location.origin) || servers.currentRuntimeConfig.webSiteUrl)
}

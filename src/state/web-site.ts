/** Where the web build's page goes when nobody is logged in any more. */
import { isWeb } from '@/base/common/build'
import { ApiConfig } from '@/data/api-config'
import { HOST_ENUM } from '@/data/common/address-tables'

export function skipWebSite() {
  if (!isWeb) return
  const servers = ApiConfig.getInstance()
  const isProduction = servers.getCurrentHost() === HOST_ENUM.PROD_ENV
  location.replace((isProduction && location.origin) || servers.currentRuntimeConfig.webSiteUrl)
}

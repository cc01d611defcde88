/** Where the web build's page goes when nobody is logged in any more. */
import { isWeb } from '@/base/common/build'
import apiConfig from '@/data/api-config'
import { HOST_ENUM } from '@/data/common/address-tables'

export function skipWebSite() {
  if (!isWeb) return
  const { webSiteUrl } = apiConfig.currentRuntimeConfig
  const isProduction = apiConfig.getCurrentHost() === HOST_ENUM.PROD_ENV
  location.replace((isProduction && location.origin) || webSiteUrl)
}

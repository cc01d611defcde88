/** The addresses of the account site that the login view works with. */
import { ApiConfig } from '@/data/api-config'
import type { LoginBrand } from '../vocabulary'
import type { LoginPageData } from './page-script/login-page'

export const isWelcomeWindow = () => globalThis.__metaData?.moduleName === 'welcome'

/** The site takes these values without URL encoding. */
export function loginAddress(brand: LoginBrand, lang: string): string {
  const servers = ApiConfig.getInstance()
  const { loginUrl, pexoLoginUrl, pcClientId, pcRedirectUrl } = servers.currentRuntimeConfig
  const [base, redirect] = brand === 'pexo' ? [pexoLoginUrl, servers.getPexoPcRedirectUrl()] : [loginUrl, pcRedirectUrl]
  const type = isWelcomeWindow() ? 0 : 1
  return `${base}?client_id=${pcClientId}&redirect_uri=${redirect}&type=${type}&theme=dark&lang=${lang}`
}

export function webLoginAddress(): string {
  const { loginUrl, webClientId, webRedirectUrl } = ApiConfig.getInstance().currentRuntimeConfig
  return `${loginUrl}?client_id=${webClientId}&redirect_uri=${webRedirectUrl}`
}

export function loginPageData(): LoginPageData {
  const servers = ApiConfig.getInstance()
  const { loginUrl, pexoLoginUrl, pcRedirectUrl, webClientId } = servers.currentRuntimeConfig
  return {
    redirectUrls: [pcRedirectUrl, servers.getPexoPcRedirectUrl()],
    siteOrigins: [loginUrl, pexoLoginUrl].map((url) => new URL(url).origin),
    webClientId,
  }
}

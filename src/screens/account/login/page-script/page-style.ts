/** The style rules that fit the account site's pages into the login dialog. The class names are the site's. */
import type { LoginHost } from '../../vocabulary'

export interface Redraw {
  module: LoginHost
  /** The overseas build. */
  isEx: boolean
}

/** The dark dialog shows through. The other colours repeat our tokens, which the site's page can't read. */
const DIALOG = `
  html, body { background: none !important; color: #f0f3f7 !important; color-scheme: dark }
  body { position: fixed; inset: 0 0 auto; height: 540px; margin: 0; overflow: hidden }
  body:not(:has(.password-check)) .site-logo, .banner-picture, .footer, .other-login,
  .password-box .auto-login, .scan-box .auto-login, .banner .phone-check.disabled { display: none !important }
  .banner, .login-box, .password-box, .scan-box { background: none !important; color: inherit !important }
  input:not([type=checkbox]) { background: #101318 !important; color: inherit !important }
  input:not([type=checkbox]), .login-box button { box-sizing: border-box; width: 362px !important }
  .scan-box { transform: scale(0.8) }
  .captcha-popup { position: fixed !important; top: 80px !important; left: 50% !important; translate: -50% }
  .login-logo { display: block !important }`

const OVERSEAS = `
  .banner, .page { margin: 0 !important }
  .login-box { transform: scale(0.857); transform-origin: top }
  .register, .find-password { top: 0 !important; margin-top: 0 !important }
  .google-login { min-height: 0 !important }
  button { width: 362px !important }`

const WITHOUT_LOGO = '.login-logo { display: none !important }'

export function dialogStyle({ module, isEx }: Redraw): string {
  return [DIALOG, isEx ? OVERSEAS : '', module === 'connect' ? WITHOUT_LOGO : ''].join('\n')
}

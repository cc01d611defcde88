/** The pages of the account site. Their ids and class names are those that the program's login page script looks for. */

/** Like most login pages, these may not be shown in another site's frame. */
export const SITE_HEADERS = { 'x-frame-options': 'SAMEORIGIN', 'content-security-policy': "frame-ancestors 'self'" }

/**
 * The account service renders this to PNG with sharp on request. The second circle spans y 61 to
 * 127 in a drawing 96 high, so the lower edge cuts it off and leaves the shape of shoulders under
 * the head, which ends at y 55.
 */
export const AVATAR = `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96">
  <rect width="96" height="96" fill="#35b279"/><g fill="#f0f3f7"><circle cx="48" cy="38" r="17"/><circle cx="48" cy="94" r="33"/></g>
</svg>`

/**
 * Begins both the sign-in page and the redirect page. The rule for `.login-box[hidden]` is needed
 * because `display: grid` would otherwise override the browser's own hiding, and the script's
 * switch between the sign-in form and the register box would have no visible effect.
 */
const HEAD = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Quor account</title>
<style>
  body { font: 16px system-ui; text-align: center }
  .login-box { display: grid; gap: 16px; justify-items: center; padding-top: 72px }
  .login-box[hidden] { display: none }
  h1, p { margin: 0 }
  input, button { box-sizing: border-box; width: 320px; padding: 14px; border: 1px solid #8888; border-radius: 8px; font: inherit }
  button { border: 0; background: #579cf8; color: #0b1220; cursor: pointer }
  a, .no-step { color: #579cf8; text-decoration: none; cursor: pointer }
  [role=alert] { min-height: 1.5em; color: #f27478 }
</style>`

/** Its requests are relative, since `npm run web` serves it below "/cloud/". */
export const SITE_PAGE = `${HEAD}
<p class="site-logo">Quor</p>
<form class="login-box">
  <h1 class="login-logo">Quor account</h1>
  <p>A stand-in: sign in as <b>ann</b> with <b>tolvane</b>.</p>
  <input name="account" aria-label="Account" value="ann">
  <input name="password" aria-label="Password" placeholder="Password" type="password">
  <p role="alert"></p>
  <button>Sign in</button>
  <p><a href="#/register">Register</a> · <a id="privacyUrl" href="https://account.quor.example/privacy" target="_blank">Privacy</a></p>
  <span class="no-step">Skip</span>
  <input id="kelvarosSuite_device_info" hidden>
</form>
<div class="login-box register" hidden><h1>Register</h1><p>The stand-in has only one account.</p></div>
<p class="footer">The stand-in of the account site</p>
<script>
  const form = document.forms[0]
  const query = new URLSearchParams(location.hash.split('?')[1])
  onhashchange = () => {
    form.hidden = location.hash.startsWith('#/register')
    document.querySelector('.register').hidden = !form.hidden
  }
  form.onsubmit = async (event) => {
    event.preventDefault()
    const device = document.getElementById('kelvarosSuite_device_info').value
    const body = JSON.stringify({ name: form.account.value, password: form.password.value, device })
    const { data, msg } = await fetch('sign-in', { method: 'POST', headers: { 'content-type': 'application/json' }, body })
      .then((response) => response.json())
      .catch(() => ({ msg: 'The account service does not answer' }))
    if (!data) document.querySelector('[role=alert]').textContent = msg
    else if (location.pathname.startsWith('/cloud/')) location = '/suite/'
    else location = query.get('redirect_uri') + '?ticket=' + data.ticket
  }
</script>`

/**
 * The values travel in one hidden field, told apart by position alone, so their order in
 * `endLogin` matters. `&amp;` is read by the browser as a plain ampersand: ['ann', 't1', 'device']
 * gives the value "ann&t1&device". The values go into the markup unescaped, so they must hold no
 * quotes or ampersands; the token fits, as `cookieIn` matches just word characters and hyphens.
 * Without a login the list is empty and so is the field's value.
 */
export const redirectPage = (values: string[]) =>
  `${HEAD}<div class="login-box"><p>Signing in…</p></div><input type="hidden" value="${values.join('&amp;')}">`

/**
 * Gives every built page its content security policy. Pages show notes and names from other devices, so markup must
 * never run: no event attributes, no `javascript:` addresses, no script from elsewhere. Pictures, media, styles, frames
 * and connections are not restricted.
 */
import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'

export function contentPolicy(): Plugin {
  return { name: 'content-policy', apply: 'build', transformIndexHtml: { order: 'post', handler: addPolicy } }
}

function addPolicy(html: string): string {
  // The few lines that a page must run before its modules are allowed by their hash.
  const hashes = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code!.replaceAll('\r\n', '\n')).digest('base64')}'`,
  )
  const policy = [
    ["script-src 'self' 'wasm-unsafe-eval'", ...hashes].join(' '),
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'self'",
  ].join('; ')
  const charset = /<meta charset=[^>]+>/i
  if (!charset.test(html)) throw new Error('A page needs <meta charset>: its content policy is put behind it')
  return html.replace(charset, `$&\n    <meta http-equiv="content-security-policy" content="${policy}" />`)
}

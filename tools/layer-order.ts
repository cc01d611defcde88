/**
 * States the order of the cascade layers at the top of every built page. A browser ranks layers by where it first meets
 * them, and the build may link a component's style sheet ahead of the kit's own, which would make `kit` the weakest.
 */
import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

export function layerOrder(styleSheet: string): Plugin {
  const handler = () => {
    const [children] = /^@layer .+;/m.exec(readFileSync(styleSheet, 'utf8'))!
    return [{ tag: 'style', children, injectTo: 'head-prepend' as const }]
  }
  return { name: 'layer-order', apply: 'build', transformIndexHtml: { order: 'post', handler } }
}

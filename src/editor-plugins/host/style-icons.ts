/** The icons for the styles of decorations, symbols, dividers and layouts: a few characters that look like each. */
import { ICON_MAP, type Tags } from '@/notes/editor-toolbar-config'

const GLYPHS: Record<string, string> = {
  font: 'A',
  'font-border': '[A]',
  'font-slash': '/A/',
  'font-quote': '“A”',
  'font-background': '▐A▌',
  'font-angle': '‹A›',
  symbol: '§',
  'symbol-angle': 'A›',
  'symbol-slash': 'A/',
  'symbol-period': '1.',
  'symbol-frame': '[1]',
  'symbol-arrow': '→',
  'symbol-comma': '❜',
  'symbol-dot': '•',
  divider: '┄',
  'divider-line': '—',
  'divider-xoxo': 'xo',
  'divider-smile': '∿',
  layout: '▤',
  'layout-quote': '⌜⌟',
  'layout-border': '□',
  'layout-waterfall': '▥',
  'layout-image': '◧',
  'layout-symbol': '◈',
}

/** An unknown style gives the tool's plain icon. */
export const styleIcon = (tag: Tags, style: string) => GLYPHS[ICON_MAP[tag][style] ?? ICON_MAP[tag].default!]

/** The elements of popovers and bubble. The style sheet draws their states from the attributes. */
import hugerte, { type Editor } from 'hugerte'
import { escapeHtml, translate } from '../shared/markup'
import { option } from '../shared/options'
import type { PopoverRequest } from '../shared/popovers'

type Params = PopoverRequest['params']

const LINE = '<div class="plugin-popover-line"></div>'
const ANGLE = '<div class="plugin-popover-angle"></div>'
/**
 * Command, label and icon path. The command ends up in data-command and is what operate compares,
 * so its spelling and lower case matter. The paths are drawn for a 20 by 20 view box.
 */
const OPERATIONS = [
  ['cut', '剪切', 'M6 3l9 13M14 3L5 16M6 16a2 2 0 1 1-4 0 2 2 0 0 1 4 0M18 16a2 2 0 1 1-4 0 2 2 0 0 1 4 0'],
  ['copy', '复制', 'M7 7h10v10H7zM13 4V3H3v10h1'],
  ['delete', '删除', 'M3 5h14M8 5V3h4v2M5 5l1 12h8l1-12M8.5 9v5M11.5 9v5'],
] as const

/** Never part of the note. A click in it is no click into the text: the caret stays, and the engine hears nothing. */
export function createPanel(editor: Editor, className: string): HTMLElement {
  const panel = editor.dom.create('div', {
    class: className,
    role: 'dialog',
    dir: hugerte.util.I18n.isRtl() ? 'rtl' : 'ltr',
    contenteditable: 'false',
    'data-delete-twice': 'true',
    'data-no-selectBorder': 'true',
    'data-no-block-caret': 'true',
    'data-mce-bogus': 'all',
  })
  // This stops events on their way up from the panel. Listeners on the panel itself still run,
  // including those that the popover's controls and keys add later.
  for (const name of ['mousedown', 'mouseup', 'click', 'dblclick', 'keydown', 'keyup', 'input', 'change']) {
    panel.addEventListener(name, (event) => event.stopPropagation())
  }
  // Cancelling the press keeps focus and selection where they are. Inputs are exempt, since the
  // slider couldn't be dragged otherwise.
  panel.addEventListener('mousedown', (event) => {
    if (!(event.target as Element).matches('input')) event.preventDefault()
  })
  return panel
}

/**
 * The swatches are the keys of the main_map option, in its order. A selected name that isn't among
 * them leaves each swatch unchecked but still stands in data-selected, from where "apply to all"
 * takes the colour if no swatch has been clicked.
 */
function colorsHtml(editor: Editor, selected: string): string {
  const swatches = Object.keys(option(editor, 'main_map')).map(
    (name) =>
      `<div class="plugin-popover-colors-item" tabindex="-1" role="radio" aria-label="${name}" ` +
      `aria-checked="${name === selected}" data-color="${name}"></div>`,
  )
  return `<div class="plugin-popover-colors" role="radiogroup" contenteditable="false" data-selected="${escapeHtml(selected)}">${swatches.join('')}</div>`
}

/**
 * data-hide does more than style an item: clicks are handled only where it is "false", and Tab
 * passes over items where it is "true". Cut and Copy depend on the selection at the time of
 * rendering. Paste starts visible, and the popover finds it by data-qnote-paste to correct it once
 * the clipboard has been looked at.
 */
function menuHtml(hasSelection: boolean): string {
  const item = (command: string, text: string, isOff: boolean) =>
    `<div class="plugin-popover-menus-item" tabindex="-1" role="menuitem" data-qnote-${command.toLowerCase()}="true" ` +
    `data-command="${command}" data-hide="${isOff}">${escapeHtml(translate(text))}</div>`
  const items = item('Cut', '剪切', !hasSelection) + item('Copy', '复制', !hasSelection) + item('Paste', '粘贴', false)
  return `<div class="plugin-popover-menus" role="menu">${items}</div>${LINE}`
}

/**
 * Positions count from 0, so four labels give a slider from 0 to 3 with data-max 4. An empty list
 * still gives three positions, 0 to 2, without texts.
 */
function sliderHtml(labels: string[], size: string): string {
  const steps = labels.length || 3
  const texts = labels.map((label) => `<span class="plugin-popover-text-item">${escapeHtml(translate(label))}</span>`)
  return (
    `<div class="plugin-popover-range" data-size="${escapeHtml(size)}" data-max="${steps}">` +
    `<input type="range" min="0" max="${steps - 1}" step="1" value="${escapeHtml(size)}"></div>` +
    `<div class="plugin-popover-text">${texts.join('')}</div>`
  )
}

/** For symbols and dividers, and with the clipboard menu for font decorations. */
export function stylePopoverHtml(editor: Editor, owner: HTMLElement | null, params: Params, withMenu: boolean): string {
  // A colour in the request wins over the one stored on the owner, and an empty one falls through
  // to it. The size comes from the owner alone; without one the slider starts at "1", its second
  // position. An owner's size of "0" is kept, because the string isn't empty.
  const { color, range, apply = false, applytext = '' } = params
  return (
    ANGLE +
    (withMenu ? menuHtml(!editor.selection.isCollapsed()) : '') +
    colorsHtml(editor, color || owner?.dataset.popoverColor || '') +
    (range ? sliderHtml(range, owner?.dataset.popoverSize || '1') : '') +
    `<div class="plugin-popover-radio" tabindex="-1" role="checkbox" aria-checked="${apply}">` +
    `<span class="plugin-popover-radio-checkbox${apply ? ' checked' : ''}"></span>${escapeHtml(translate(applytext))}</div>`
  )
}

/**
 * The counter is rendered only for a truthy count, the same condition under which the popover
 * calls showCount. The two must stay alike, because showCount fills the text left empty here and
 * relies on its elements. Without numRange the limits aren't numbers, and the counter then has no
 * bounds.
 */
export function layoutPopoverHtml(editor: Editor, owner: HTMLElement | null, params: Params): string {
  const { count, numRange: [least, most] = [], text = '' } = params
  const counter =
    `${LINE}<div class="plugin-popover-count"><span class="plugin-popover-count-desc">${escapeHtml(translate(text))}</span>` +
    `<span class="plugin-popover-count-minus" tabindex="-1" role="button" data-limit="${least}">−</span>` +
    '<span class="plugin-popover-count-text"></span>' +
    `<span class="plugin-popover-count-plus" tabindex="-1" role="button" data-limit="${most}">+</span></div>`
  const buttons = OPERATIONS.map(
    ([command, label, icon]) =>
      `<div class="plugin-popover-operate-item" tabindex="-1" role="button" data-command="${command}">` +
      `<svg viewBox="0 0 20 20"><path d="${icon}"></path></svg>${escapeHtml(translate(label))}</div>`,
  )
  return (
    colorsHtml(editor, owner?.dataset.popoverColor ?? '') +
    (count ? counter : '') +
    `<div class="plugin-popover-operate">${buttons.join('')}</div>`
  )
}

/**
 * A function and not a constant, so that the texts are translated when the bubble is built and not
 * when the module loads.
 */
export const bubbleHtml = () =>
  '<div class="plugin-bubble-angle"></div><div class="plugin-bubble-wrapper"><div class="plugin-bubble__icon"></div>' +
  `<div class="plugin-bubble__title">${escapeHtml(translate('请使用{0}拍照', 'Quor Z93'))}</div>` +
  `<div class="plugin-bubble__desc">${escapeHtml(translate('操作过程请勿离开此页面'))}</div>` +
  `<div class="plugin-bubble__btn" role="button" data-param="">${escapeHtml(translate('取消'))}</div></div>`

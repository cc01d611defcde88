/** What the controls of a popover do. Choices go to the plug-in that opened it, and each becomes one undo step. */
import type { Editor } from 'hugerte'
import { debounceFun } from '@/base/rate-limits'
import { copySelection, cutSelection, runClipboardAction, type ClipboardAction } from '../shared/clipboard-actions'
import { closest, findAll } from '../shared/dom'
import { fire, sendTask, showMessage } from '../shared/events'
import { translate } from '../shared/markup'
import type { PopoverChoice } from '../shared/popovers'

/** The controls as analytics number them. */
enum Control {
  /**
   * These numbers go out as btn_name. choose also tests the number for truth, so a member with the
   * value 0 would send nothing.
   */
  Swatch = 1,
  Slider = 2,
  ApplyToAll = 3,
  Counter = 5,
}

const COUNTER_PAUSE_MS = 300
/**
 * Keyed by the command name that operate receives; each pair is spread into translate. A command
 * without an entry, such as delete, ends without a message when the browser doesn't support it.
 */
const UNSUPPORTED: Partial<Record<string, [text: string, key: string]>> = {
  copy: ['暂时不支持复制，请使用 ⌘/ctrl + {0}', 'C'],
  cut: ['暂时不支持剪切，请使用 ⌘/ctrl + {0}', 'X'],
}

const part = (root: HTMLElement, name: string) => root.querySelector<HTMLElement>(`.plugin-popover-${name}`)

/**
 * Needs the counter's elements in the root, so callers make sure that it was rendered. The number
 * in data-count is what the next press of minus or plus starts from. With limits 1 and 5, a count
 * of 5 disables plus and enables minus again.
 */
export function showCount(root: HTMLElement, count: number) {
  part(root, 'count')!.dataset.count = part(root, 'count-text')!.textContent = String(count)
  for (const control of findAll(root, '[data-limit]')) {
    control.classList.toggle('disable', Number(control.dataset.limit) === count)
  }
}

interface PopoverSide {
  owner: () => HTMLElement | null
  afterChoice: () => void
}

export function addControls(editor: Editor, root: HTMLElement, { owner, afterChoice }: PopoverSide) {
  const isApplyAll = () => Boolean(root.querySelector('.checked'))

  function on(eventName: string, name: string, handler: (control: HTMLElement) => void) {
    // The listener sits on the root because each showing replaces the root's content: listeners on
    // the controls themselves would go with it.
    root.addEventListener(eventName, ({ target }) => {
      const control = closest(target as Node, `.plugin-popover-${name}`)
      if (control) handler(control)
    })
  }

  // Listeners of the event change the note before the undo level is added, so that the level
  // includes what they did synchronously. Without a control number nothing goes to analytics. With
  // task 7, a press of plus that leads to 4 is sent as "task-7-plus: 4".
  function choose(choice: PopoverChoice, control?: Control, label = '') {
    fire(editor, 'popValueChange', { ...choice })
    // All steps of one drag of the slider are one undo step.
    if (control !== Control.Slider) editor.undoManager.add()
    afterChoice()
    const type = Number(root.dataset.taskid)
    if (control)
      sendTask(editor, 'POPOVER_CLICK', { type, btn_name: control, value: `task-${type}${label}: ${choice.value}` })
  }

  on('click', 'colors-item', (swatch) => {
    // The choice is also kept in data-selected, where the "apply to all" row reads it later.
    const value = (part(root, 'colors')!.dataset.selected = swatch.dataset.color!)
    for (const each of findAll(root, '[data-color]')) each.ariaChecked = String(each === swatch)
    choose({ changeType: 'color', value, isApplyAll: isApplyAll() }, Control.Swatch)
  })

  on('input', 'range', (slider) => {
    const value = (slider.dataset.size = slider.querySelector('input')!.value)
    choose({ changeType: 'size', value, isApplyAll: isApplyAll() }, Control.Slider)
  })
  // The slider sends input events while it is dragged and one change event on release, which is
  // where its undo level is added.
  on('change', 'range', () => editor.undoManager.add())

  on('click', 'radio', (row) => {
    const value = part(root, 'radio-checkbox')!.classList.toggle('checked')
    row.ariaChecked = String(value)
    const size = part(root, 'range')?.dataset.size
    const color = part(root, 'colors')!.dataset.selected!
    // The size is left out when the popover has no slider. A size of "0" is a non-empty string and
    // is passed on.
    choose({ changeType: 'applyAll', value, color, ...(size && { size }) }, Control.ApplyToAll)
  })

  for (const [countType, step] of [
    ['minus', -1],
    ['plus', 1],
  ] as const) {
    const count = () => {
      const control = part(root, `count-${countType}`)
      // The debounced call can come after the popover has closed. The root is then out of the
      // document, and the press is dropped.
      if (!control?.isConnected) return
      const value = Number(part(root, 'count')!.dataset.count) + step
      // Multiplying by the step lets one test serve both directions. At a count of 5 with limit 5,
      // plus gives (6 - 5) * 1 = 1 and stops; at 1 with limit 1, minus gives (0 - 1) * -1 = 1 and
      // stops. Reaching the limit gives 0 and is allowed. A limit that is no number gives NaN,
      // which stops nothing.
      if ((value - Number(control.dataset.limit)) * step > 0) return
      showCount(root, value)
      choose({ changeType: 'count', countType, value }, Control.Counter, `-${countType}`)
    }
    on('click', `count-${countType}`, debounceFun(count, { wait: COUNTER_PAUSE_MS }))
  }

  on('click', 'item', (item) => choose({ changeType: 'item', value: item.dataset.itemName ?? '' }))

  on('click', 'menus-item[data-hide="false"]', (item) => {
    // The clipboard action works on the selection that the popover was opened for, wherever the
    // focus has gone since.
    if (editor.QnoteEditingRng) editor.selection.setRng(editor.QnoteEditingRng)
    editor.execCommand('HidePopover')
    runClipboardAction(editor, item.dataset.command as ClipboardAction)
  })

  // The mouse acts on the press, which closes the popover. So only a key gets as far as the click.
  for (const eventName of ['mousedown', 'click'])
    on(eventName, 'operate-item', (button) => operate(editor, owner()!, button.dataset.command!))
}

function operate(editor: Editor, block: HTMLElement, command: string) {
  if (!editor.getDoc().queryCommandSupported(command)) {
    if (UNSUPPORTED[command]) showMessage(editor, 'warning', translate(...UNSUPPORTED[command]))
    return
  }
  // Hiding may put back the selection from before the popover, so the block has to be selected
  // after it.
  editor.execCommand('HidePopover')
  editor.getBody().focus()
  editor.selection.select(block)
  if (command === 'copy') copySelection(editor)
  else if (command === 'cut') cutSelection(editor)
  else editor.execCommand('Delete')
}

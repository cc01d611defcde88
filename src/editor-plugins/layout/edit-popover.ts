/** The edit pill of a layout opens the popover for its colour and the number of its cards, items or pictures. */
import type { Editor } from 'hugerte'
import { findAll } from '../shared/dom'
import { delegateEvent } from '../shared/events'
import { openPopover, PopoverType } from '../shared/popovers'
import { cardMarkup, imageSlotMarkup, itemMarkup, LAYOUT } from './markup'
import type { PictureSlots } from './picture-slots'

/**
 * How the count of one layout type is changed. `holder` and `item` are selectors: the item is
 * looked up inside the holder when the count changes, and new items are appended at the holder's
 * end.
 */
interface Counter {
  text: string
  numRange: [number, number]
  holder: string
  item: string
  /**
   * Called when nothing is stashed; the position counts from 1 and includes the new item.
   */
  markup: (position: number) => string
}

const TASK_ID = 2
/**
 * A type without an entry, such as border or quote, gets a popover without a count.
 */
const COUNTERS: Partial<Record<string, Counter>> = {
  waterfall: {
    text: '项目数量',
    numRange: [2, 8],
    holder: '.plugin-layout-waterfall-con',
    item: '.plugin-layout-waterfall-card',
    markup: cardMarkup,
  },
  image: {
    text: '图片数量',
    numRange: [1, 3],
    holder: '.plugin-layout-image-editor',
    item: '.image-editor-container',
    markup: () => imageSlotMarkup({}),
  },
  symbol: {
    text: '项目条数',
    numRange: [1, 8],
    holder: '.plugin-layout-symbol-wrapper',
    item: '.plugin-layout-symbol-item',
    markup: itemMarkup,
  },
}

export function addEditPopover(editor: Editor, slots: PictureSlots, afterCountChange: () => void) {
  /** What "minus" took from a block comes back, with its content, on "plus". */
  const removedItemStash = new WeakMap<HTMLElement, HTMLElement[]>()

  // Adds or removes one item at the end; the range is left to the popover. The stash is last in,
  // first out: two "minus" on five cards stash 05 and then 04, and the next "plus" brings back 04,
  // so the numbers stay in order.
  function changeCount(block: HTMLElement, counter: Counter, countType: 'minus' | 'plus') {
    slots.finishImageEdit()
    const holder = block.querySelector<HTMLElement>(counter.holder)!
    const items = findAll(holder, counter.item)
    const stash = removedItemStash.get(block) ?? []
    removedItemStash.set(block, stash)
    // A stashed element comes back as the same node, with what was typed in it. With an empty
    // stash, five cards ask for position 6, which reads 06.
    if (countType === 'plus') holder.append(stash.pop() ?? editor.dom.createFragment(counter.markup(items.length + 1)))
    else stash.push(holder.removeChild(items.at(-1)!))
    // Among the holders, the image one carries this attribute, so the others are skipped.
    if (holder.dataset.imageCount) holder.dataset.imageCount = String(findAll(holder, counter.item).length)
    afterCountChange()
  }

  delegateEvent(editor, '.plugin-layout-edit', 'click', (pill, event) => {
    event.stopPropagation()
    if (pill.classList.contains('active')) return void editor.execCommand('HidePopover')
    const block = pill.closest<HTMLElement>(LAYOUT)!
    const counter = COUNTERS[block.dataset.layoutType!]
    // Stays undefined without a counter, and spreading that into the params below adds nothing.
    const counting = counter && {
      count: true,
      num: findAll(block, counter.item).length,
      numRange: counter.numRange,
      text: counter.text,
    }
    openPopover(
      editor,
      {
        event: { target: pill, clientX: event.clientX },
        type: PopoverType.Layout,
        from: 'layout',
        params: { taskId: TASK_ID, ...counting },
      },
      (choice) => {
        // The colour is kept on the block, from where it is stored as `vcolor`.
        if (choice.changeType === 'color') block.dataset.popoverColor = choice.value
        else if (choice.changeType === 'count' && counter) changeCount(block, counter, choice.countType)
      },
      () => pill.classList.remove('active'),
    )
    pill.classList.add('active')
  })
  // An undo level may have been taken while the popover was open.
  editor.on('Undo Redo', () => editor.dom.removeClass(findAll(editor.getBody(), '.plugin-layout-edit'), 'active'))
}

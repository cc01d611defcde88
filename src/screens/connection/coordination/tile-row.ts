/** Lets the user arrange the tiles of the coordinating devices, by dragging or with the arrow keys. */
import { useDebounceFn } from '@vueuse/core'
import SortableList from 'sortablejs'
import { onBeforeUnmount, onMounted, onScopeDispose, ref, type Ref } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { KMCS } from '@/mirror/coordination/layout-store'

const MOVE_MS = 150
const SORT_AFTER_MS = 200

/** `onArranged` gets the `data-id` of every tile, from left to right. */
export function useTileRow(row: Readonly<Ref<HTMLElement | null>>, onArranged: (order: string[]) => void) {
  /** The slot in which the held tile would land, counted from 0. */
  const highlightedSlot = ref<number>()
  let sortable: SortableList | undefined

  const shownTiles = () =>
    [...row.value!.querySelectorAll<HTMLElement>('[data-id]')].filter((tile) => tile.checkVisibility())
  const highlight = ({ item }: SortableList.SortableEvent) => void (highlightedSlot.value = shownTiles().indexOf(item))

  function sortDevice() {
    sortable?.sort(KMCS.getDevicePosition())
  }

  function moveByKey({ target, key }: KeyboardEvent) {
    const tile = target as HTMLElement
    const tiles = shownTiles()
    if (!tiles.includes(tile)) return
    const side = key === 'ArrowLeft' ? 'before' : 'after'
    const neighbour = tiles[tiles.indexOf(tile) + (side === 'before' ? -1 : 1)]
    if (!neighbour) return
    neighbour[side](tile)
    tile.focus()
    onArranged(sortable!.toArray())
  }

  onMounted(() => {
    sortable = new SortableList(row.value!, {
      group: 'devices',
      animation: MOVE_MS,
      direction: 'horizontal',
      filter: 'button',
      preventOnFilter: false,
      // The window takes the system's drags for files.
      forceFallback: true,
      fallbackOnBody: true,
      onChoose: highlight,
      onChange: highlight,
      onUnchoose: () => (highlightedSlot.value = undefined),
      onEnd: () => onArranged(sortable!.toArray()),
    })
    sortDevice()
  })
  onBeforeUnmount(() => {
    sortable?.destroy()
    sortable = undefined
  })
  onScopeDispose(eventBus.on(EVENT_BUS_ENUM.COORDINATION_POSITION_CHANGE, useDebounceFn(sortDevice, SORT_AFTER_MS)))

  return { highlightedSlot, sortDevice, moveByKey }
}

/**
 * What both context menus do: they open for the elements bound to them, hide each other, and lie over a transparent
 * masker, so that the click that closes them reaches nothing underneath.
 */
import { useEventListener } from '@vueuse/core'
import { useZIndex } from 'element-plus/es/hooks/use-z-index/index.mjs'
import {
  getCurrentInstance,
  nextTick,
  onBeforeUnmount,
  onMounted,
  provide,
  ref,
  useTemplateRef,
  watch,
  type VNode,
} from 'vue'
import { cssBox, cssLength, cssView } from '@/base/css-lengths'
import { followKeys } from './menu-keys'
import { placeMenu, type Point } from './placement'
import { $$VContextmenu, hideAllExcept, menuOfEntry, unregister, type MenuKey } from './registry'

export interface MenuProps {
  /** The event of a bound element that opens the menu: "contextmenu" or "click". */
  eventType?: string
  theme?: string
  /** Keeps the menu inside the window. */
  autoPlacement?: boolean
  /** Hides the menu when the window is resized. */
  autoClose?: boolean
  /** Bound elements no longer open the menu. */
  disabled?: boolean
  /** The menu opens above every layer that is open, in place of the style sheet's stacking order. */
  onTop?: boolean
}

export interface Reference {
  el: HTMLElement
  vnode: VNode
}

/** A position on the page. */
export interface Position {
  top: number
  left: number
}

/** What a menu can be asked to do by the view that holds it, by its entries and by other menus. */
export interface Menu {
  /** Its key in the registry. The directive names it after the element that it binds. */
  $contextmenuId: MenuKey
  addRef(reference: Reference): void
  removeRef(reference: Reference): void
  /** For the event of a bound element; a direct caller may name the element that was hit. */
  open(event: Event, vnode?: VNode): Promise<void>
  show(position?: Position): void
  hide(): void
  hideAll(): void
}

export interface MenuEvents {
  /** The bound element that was hit. */
  contextmenu: [vnode: VNode | undefined]
  show: [menu: Menu]
  hide: [menu: Menu]
}

/** A keyboard click has no position, so the end of the clicked element is used. */
function pointerOf({ type, detail, target, clientX, clientY }: MouseEvent): Point {
  if (type !== 'click' || detail) return { x: cssLength(clientX), y: cssLength(clientY) }
  const { left, right, bottom } = cssBox(target as Element)
  return { x: getComputedStyle(target as Element).direction === 'rtl' ? right : left, y: bottom }
}

type Emit = <E extends keyof MenuEvents>(event: E, ...payload: MenuEvents[E]) => void

export function useMenu(props: MenuProps & { eventType: string }, emit: Emit) {
  const nextLayer = props.onTop ? useZIndex().nextZIndex : undefined
  const element = useTemplateRef<HTMLElement>('menu')
  const visible = ref(false)
  const style = ref<{ top: string; left: string; zIndex?: number }>({ top: '0', left: '0' })
  const references: Reference[] = []
  let masker: HTMLElement | undefined

  function addRef(reference: Reference) {
    references.push(reference)
    reference.el.addEventListener(props.eventType, open)
  }

  function removeRef(reference: Reference) {
    references.splice(references.indexOf(reference), 1)
    reference.el.removeEventListener(props.eventType, open)
  }

  const referenceAt = (target: Node) => references.find(({ el }) => el.contains(target))

  async function open(event: Event, vnode?: VNode) {
    event.preventDefault()
    event.stopPropagation()
    if (props.disabled) return
    emit('contextmenu', referenceAt(event.target as Node)?.vnode ?? vnode)
    show()
    await nextTick()
    if (element.value) moveTo(besidePointer(pointerOf(event as MouseEvent), element.value))
  }

  function besidePointer(pointer: Point, menu: HTMLElement): Position {
    const { offsetWidth: width, offsetHeight: height } = menu
    const isRtl = getComputedStyle(menu).direction === 'rtl'
    const { x, y } = props.autoPlacement ? placeMenu(pointer, { width, height }, cssView(), isRtl) : pointer
    return { top: y + cssLength(window.scrollY), left: x + cssLength(window.scrollX) }
  }

  function moveTo({ top, left }: Position) {
    style.value = { top: `${top}px`, left: `${left}px`, zIndex: nextLayer?.() }
  }

  function show(position?: Position) {
    hideAllExcept(self)
    layMasker()
    if (position) moveTo(position)
    else style.value = { ...style.value, zIndex: nextLayer?.() }
    visible.value = true
  }

  function hide() {
    visible.value = false
    removeMasker()
  }

  /** Lays a mask over the page, so that clicks reach nothing underneath. */
  function layMasker() {
    removeMasker()
    masker = document.createElement('div')
    masker.className = 'v-contextmenu-modal'
    if (nextLayer) masker.style.zIndex = String(nextLayer())
    masker.addEventListener('contextmenu', (event) => {
      event.preventDefault()
      hide()
    })
    document.body.append(masker)
  }

  function removeMasker() {
    masker?.remove()
    masker = undefined
  }

  function clickBody({ target }: MouseEvent) {
    const isInside = element.value?.contains(target as Node)
    const isOnOpener = props.eventType === 'click' && referenceAt(target as Node)
    if (!isInside && !isOnOpener) visible.value = false
    removeMasker()
  }

  watch(visible, (isVisible, _, onEnd) => {
    emit(isVisible ? 'show' : 'hide', self)
    if (!isVisible) return
    const stopKeys = followKeys(element.value!, hide)
    // Listen only after the opening event has finished, or it would close the menu again.
    const clicks = setTimeout(() => document.body.addEventListener('click', clickBody))
    onEnd(() => {
      stopKeys()
      clearTimeout(clicks)
      document.body.removeEventListener('click', clickBody)
    })
  })

  useEventListener(window, 'resize', () => props.autoClose && hide())

  let key: MenuKey = getCurrentInstance()!.uid
  const self: Menu = {
    get $contextmenuId() {
      return key
    },
    set $contextmenuId(next) {
      unregister(key, self)
      key = next
      $$VContextmenu.set(key, self)
    },
    addRef,
    removeRef,
    open,
    show,
    hide,
    hideAll: () => hideAllExcept(),
  }

  onMounted(() => $$VContextmenu.set(key, self))
  onBeforeUnmount(() => {
    unregister(key, self)
    removeMasker()
    for (const reference of [...references]) removeRef(reference)
  })

  provide(menuOfEntry, self)

  return { visible, style, self }
}

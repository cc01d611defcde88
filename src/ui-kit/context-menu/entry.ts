/** What an entry and a submenu's entry have in common: they light up under the mouse, unless they are disabled. */
import { getCurrentInstance, ref, type ComponentPublicInstance } from 'vue'

export type EntryEvent = [entry: ComponentPublicInstance | null, event: MouseEvent]

interface Emit {
  (event: 'mouseenter', ...payload: EntryEvent): void
  (event: 'mouseleave', ...payload: EntryEvent): void
}

export function useHover(props: { disabled?: boolean }, emit: Emit) {
  const { proxy } = getCurrentInstance()!
  const hover = ref(false)

  function handle(event: MouseEvent) {
    if (props.disabled) return
    hover.value = event.type === 'mouseenter'
    if (hover.value) emit('mouseenter', proxy, event)
    else emit('mouseleave', proxy, event)
  }

  return { hover, handle, entry: proxy }
}

/** What `v-checkbox` and `v-checkbox2` have in common: their state, their click, and their place in a group. */
import { inject, onMounted, onScopeDispose, ref, type InjectionKey } from 'vue'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'

/** What a group offers to the boxes below it, at any depth. */
export interface CheckboxGroup {
  includes(value: unknown): boolean
  pushItem(value: unknown): void
  removeItem(value: unknown): void
}

export const checkboxGroupKey = '__checkBoxRoot' as unknown as InjectionKey<CheckboxGroup>

export interface CheckboxProps {
  /** Outside a group: whether it is checked. In a group: the value that this box stands for. */
  value?: unknown
  disabled?: boolean
}

export interface CheckboxEmits {
  input: [isChecked: boolean]
  /** With `value` as it was at the click. */
  change: [value: unknown]
}

interface Emit {
  (event: 'input', isChecked: boolean): void
  (event: 'change', value: unknown): void
}

export function useCheckbox(props: CheckboxProps, emit: Emit) {
  const group = inject(checkboxGroupKey, undefined)
  const isChecked = ref(false)

  function readState() {
    isChecked.value = group ? group.includes(props.value) : Boolean(props.value)
  }
  onMounted(readState)
  onScopeDispose(eventBus.on(EVENT_BUS_ENUM.CHANGE_CHECKBOX_VALUE, readState))

  function click() {
    const { value } = props
    isChecked.value = !isChecked.value
    if (isChecked.value) group?.pushItem(value)
    else group?.removeItem(value)
    emit('input', isChecked.value)
    emit('change', value)
  }

  return { isChecked, readState, click }
}

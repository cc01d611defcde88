/** What a `v-radio-group` offers to the radio buttons below it, at any depth. */
import type { InjectionKey } from 'vue'

export interface RadioGroup {
  /** Shared by the group's native buttons, so that the arrow keys move between them. */
  name: string
  /** The label of the selected button, as the owner has it. */
  value: unknown
  selecChange(label: unknown): void
}

export const radioGroupKey: InjectionKey<RadioGroup> = Symbol('radio group')

/** The state behind the fields of the date-time picker: their texts, and what typing into them does to the moment. */
import { nextTick, reactive, ref, watch } from 'vue'
import type { FieldName } from './date-names'
import { dateObjectFormat, isEmptyOrZero, isShortYear, readKeystroke, readMoment, tooEarly } from './typed-fields'

export interface MomentOwner {
  picked: () => Date
  /** Whether the moment that a committed field has led to may not be picked. */
  isRefused: (moment: Date) => boolean
  pick: (moment: Date) => void
  /** A committed field was refused. */
  changeInit: () => void
  showError: (text: string) => void
}

export function useTypedMoment({ picked, isRefused, pick, changeInit, showError }: MomentOwner) {
  const formatObj = reactive(dateObjectFormat(picked()))
  /** The field that is being edited. */
  const inputKey = ref<FieldName>()
  /** The field whose text has changed since it was last committed. */
  let typedInto: FieldName | undefined

  watch(picked, rebuild)

  function rebuild() {
    Object.assign(formatObj, dateObjectFormat(picked(), inputKey.value))
  }

  function setDate() {
    const moment = readMoment(formatObj)
    if (moment) pick(moment)
  }

  async function onKeystroke(field: FieldName, input: HTMLInputElement) {
    inputKey.value = field
    typedInto = field
    formatObj[field] = input.value
    const typed = readKeystroke(field, formatObj, picked())
    formatObj[field] = typed.text
    if (typed.refusal) showError(typed.refusal)
    if (typed.setsDate) setDate()
    await nextTick()
    if (typed.selects) input.select()
  }

  /** Applies what was typed into a field since the last call. Returns whether it was accepted. */
  function onFormatChange(field: FieldName): boolean {
    if (typedInto !== field) return false
    typedInto = undefined
    if (field === 'year' && isShortYear(formatObj.year)) {
      showError(tooEarly())
      formatObj.year = String(picked().getFullYear())
    }
    const moment = readMoment(formatObj)
    if (isEmptyOrZero(field, formatObj[field]) || (moment && isRefused(moment))) {
      changeInit()
      return false
    }
    setDate()
    return true
  }

  function leaveField(field: FieldName): boolean {
    inputKey.value = undefined
    const isCommitted = onFormatChange(field)
    if (formatObj[field]) formatObj[field] = formatObj[field].padStart(2, '0')
    return isCommitted
  }

  /** Ends the editing and drops what was left unfinished. */
  function forget() {
    inputKey.value = undefined
    rebuild()
  }

  return { formatObj, inputKey, onKeystroke, onFormatChange, leaveField, forget }
}

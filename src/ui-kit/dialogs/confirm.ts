/**
 * `$confirm`: the page's one confirm dialog, which the root view renders (`ConfirmDialog`). Templates have it by name,
 * scripts import it from here: `$confirm.open({ title, content, btnList }, (key) => ...)`.
 */
import { ref, shallowRef } from 'vue'
import { isInTopDialog } from '@/base/page'
import { t } from '@/base/texts'

export interface ConfirmButton {
  text: string
  /** What the callback gets. */
  key: string
  /** An extra style class, such as "danger". */
  type?: string
}

export interface ConfirmRequest {
  title?: string
  content?: string
  btnList?: ConfirmButton[]
  /** The cancel button answers "cancel". */
  showCancel?: boolean
  textCancel?: string
  className?: string
  /** The key to answer when the user presses Enter. Only the first key after the opening counts. */
  enter?: string
}

const nothing = {
  title: '',
  content: '',
  btnList: [] as ConfirmButton[],
  showCancel: true,
  textCancel: '',
  className: '',
}

/** The answer to every question that the user leaves without choosing, also to one without a cancel button. */
export const CANCEL = 'cancel'

export const isShown = ref(false)
export const request = shallowRef<ConfirmRequest & typeof nothing>(nothing)
/** Undefined once the question has its answer. */
let answer: ((key: string) => void) | undefined

function answerEnter(event: KeyboardEvent) {
  // A key that is held down may have opened the question, which nobody has read yet.
  if (event.repeat) return
  window.removeEventListener('keydown', answerEnter)
  const isOnTop = isInTopDialog(document.querySelector('.confirm-dialog'))
  if (event.key !== 'Enter' || event.defaultPrevented || !isShown.value || !isOnTop) return
  // Otherwise the key would also press what has the focus.
  event.preventDefault()
  $confirm.confirm(request.value.enter!)
}

export const $confirm = {
  /** A question that is still open gives way, and its caller hears "cancel". */
  open(wanted: ConfirmRequest, callback: (key: string) => void) {
    const earlier = answer
    request.value = {
      ...nothing,
      title: t('home.que-ren'),
      btnList: [{ text: t('home.que-ding'), key: 'confirm' }],
      textCancel: t('home.qu-xiao'),
      ...wanted,
    }
    answer = callback
    isShown.value = true
    window.removeEventListener('keydown', answerEnter)
    if (wanted.enter !== undefined) window.addEventListener('keydown', answerEnter)
    earlier?.(CANCEL)
  },

  confirm(key: string) {
    const asked = answer
    answer = undefined
    isShown.value = false
    asked?.(key)
  },
}

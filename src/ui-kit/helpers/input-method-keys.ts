/**
 * While a word is composed, the keys belong to the input method: Escape drops its candidates, Enter takes its letters.
 * No handler of the page or of the control kit hears them, else they would also close a dialog or log in.
 */
const INPUT_METHOD_KEY = 229

window.addEventListener(
  'keydown',
  (event) => {
    // In Safari the key that ends a word comes after the composition, and only its code tells.
    if (event.isComposing || event.keyCode === INPUT_METHOD_KEY) event.stopImmediatePropagation()
  },
  { capture: true },
)

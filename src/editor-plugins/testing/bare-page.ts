/** The engine without any plug-in of ours, as the bench's yardstick. */
import { engineContentStyle, hugerte } from '../engine'

const [editor] = await hugerte.init({
  target: document.querySelector('textarea')!,
  height: 800,
  skin: false,
  content_css: false,
  content_style: engineContentStyle,
})
Object.assign(globalThis, { editor })

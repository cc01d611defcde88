/**
 * A sentence with links in it. Each language puts them where its grammar wants them, so the sentence draws them itself:
 * the slot `#0` stands at the text's {0}, `#1` at its {1}.
 *
 *     <LinkedText text="home.pc-check-net"><template #0><a @click="open">...</a></template></LinkedText>
 */
import type { FunctionalComponent, Slot } from 'vue'
import { cutText, type TextKey } from './texts'

export const LinkedText: FunctionalComponent<{ text: TextKey }, {}, Record<string, Slot>> = ({ text }, { slots }) =>
  cutText(text).map((part, index) => (index % 2 ? slots[part]?.() : part))

LinkedText.props = ['text']

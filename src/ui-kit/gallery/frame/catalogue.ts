/** What the gallery shows, as its entries announce it, and what is searched for. */
import { reactive, ref } from 'vue'

export interface Entry {
  group: string
  tag: string
  use: string
}

export const search = ref('')

export const entries = reactive<Entry[]>([])

export function isFound({ group, tag, use }: Entry): boolean {
  const words = search.value.toLowerCase().split(/\s+/)
  return words.every((word) => `${group} ${tag} ${use}`.toLowerCase().includes(word))
}

/** The latest events of the components on the page, newest first. */
export const heard = ref<readonly string[]>([])

const SHOWN_EVENTS = 8

/** For the event listeners of examples: `@change="hear('change', $event)"`. */
export function hear(event: string, ...payload: unknown[]) {
  const text = [event, ...payload.map((each) => JSON.stringify(each) ?? String(each))].join(' ')
  heard.value = [text, ...heard.value].slice(0, SHOWN_EVENTS)
}

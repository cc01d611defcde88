/** The store `screenshare`: starts empty, and keeps a copy of whatever is stored under a key. */
import { defineStore } from 'pinia'
import { deepCopy } from '@/base/deep-copy'
import './pinia'

export const useScreenshareStore = defineStore('screenshare', {
  state: (): Record<string, unknown> => ({}),
  actions: {
    SET_DATA({ key, value }: { key: string; value: unknown }) {
      this.$state[key] = deepCopy(value)
    },
  },
})

/**
 * The dialogs of other features that the start screen opens. Whoever builds one enters it here; what would open a dialog
 * that isn't there is not offered.
 */
import { shallowReactive, type Component } from 'vue'

interface HostedDialogs {
  /** `VLogin`: `show` opens it. */
  login?: Component
  /** `AccountDialog`: gets the local picture's path as `smallAvatar`. */
  account?: Component
}

export const hostedDialogs = shallowReactive<HostedDialogs>({})

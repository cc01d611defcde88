/**
 * How a feature joins the main window's page. Its `install.ts` default-exports one of these, and `shell/features.ts`
 * lists it. That file is part of the first screen: it fetches the feature's real code with `import()`.
 */
import type { Component } from 'vue'
import type { RouteRecordRaw } from 'vue-router'

export interface Feature {
  routes?: RouteRecordRaw[]
  /** Mounted beside every screen once the first one shows. */
  dialogs?: Component[]
  /**
   * Runs while the first screen is built. The main process hears that the page is up only after this has settled, so
   * here belongs what must be ready before a phone can connect, and nothing else.
   */
  prepare?(): unknown
  /** Runs once the first screen shows: subscriptions, timers, background work. */
  start?(): unknown
}

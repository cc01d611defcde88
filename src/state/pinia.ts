/**
 * The page's one Pinia. Every store module imports it, so that stores work anywhere in a page: in components, and in
 * the connection code and listeners that run before and beside them.
 */
import { createPinia, setActivePinia } from 'pinia'

export const pinia = createPinia()
setActivePinia(pinia)

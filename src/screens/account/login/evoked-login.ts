/** A login that was asked for and isn't shown yet. Remote control may ask before the page's dialogs are there. */
import { ref } from 'vue'
import type { LoginHost } from '../vocabulary'

export const evokedLogin = ref<LoginHost>()

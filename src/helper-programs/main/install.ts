/** Joins the helper hub to the main process. */
import { ApplicationMananger } from './helper-hub'

export default function install() {
  // Made now, the hub hears the page from its first packet on.
  ApplicationMananger.getInstance()
}

/**
 * The address with which the program's browser starts. The browser gives each site a process of its own, and starting
 * one takes 0.1 s: so the first window is sent to our own site, and has the right process when our page is loaded.
 * Nothing is fetched from there, since browsers refuse to connect to port 1.
 */
import { OWN_ORIGIN } from '../windows'

export const WARM_UP_ADDRESS = `${OWN_ORIGIN}:1/`

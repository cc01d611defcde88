/**
 * What connecting a phone asks of features that stand above it: the ways of finding a device,
 * dialogs and routes. The main window's page hands them in at its start. Without them a phone is connected all the same.
 */

export interface Surroundings {
  /** Offers to upgrade the phone-side apps, by package names and the phone's address. */
  offerPhoneUpgrade(files: string[], baseUrl: string): void
}

export const surroundings: Surroundings = {
  offerPhoneUpgrade() {},
}

export function surroundConnection(given: Partial<Surroundings>) {
  Object.assign(surroundings, given)
}

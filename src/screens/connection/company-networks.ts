/**
 * The maker's own company networks. Their security rules keep devices from finding each other, so that a device is
 * connected there by its QR code.
 */
const COMPANY_NETWORKS = new Set(['quor-ca', 'quor-guest', 'quor-portal', 'quor-free'])

export const isCompanyNetwork = (wlanName: string) => COMPANY_NETWORKS.has(wlanName.toLowerCase())

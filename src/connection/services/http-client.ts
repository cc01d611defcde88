/** The HTTP client, loaded with the first request: the first screen has no need of it. */
export const httpClient = async () => (await import('axios')).default

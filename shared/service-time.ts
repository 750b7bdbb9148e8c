const ZONE = /(?:Z|[+-]\d\d:?\d\d)$/i

/** A time of the service in milliseconds; not a number when it can't be read. The service may leave out that it is UTC. */
export const readServiceTime = (text: string): number => Date.parse(ZONE.test(text) ? text : `${text}Z`)

/** A time as the service takes it: UTC to the second, without saying so. */
export const writeServiceTime = (time: Date): string => time.toISOString().slice(0, 'yyyy-mm-ddThh:mm:ss'.length)

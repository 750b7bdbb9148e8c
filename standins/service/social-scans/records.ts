/** A search for laughter and talk in the sound of a stream. */
export interface SocialScan {
  id: string
  ownerId: string
  state: 'announced' | 'running' | 'done' | 'failed'
  error?: string
}

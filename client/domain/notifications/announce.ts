/*
 * Turns a notification into a toast: achievements have their own, others get the icon of their
 * kind with title and body.
 */
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { flagOf, textOf } from './metadata.ts'
import type { AppNotification } from './notification-api.ts'
import { kindOf } from './notification-kinds.ts'

/** Shows the notice of a notification that has just come. */
export function announce({ type, title, body, metadata }: AppNotification) {
  const toast = useKestovaToast()
  if (type === 'ACHIEVEMENT') return toast.showAchievement(title, body)
  const { icon, byActor } = kindOf(type)
  const words = flagOf(metadata, 'gifOnly') ? '' : body
  // A body is shown without its title only when the metadata names an actor that the kind itself
  // doesn't account for.
  const saysItAll = !byActor && textOf(metadata, 'actorUserId') !== undefined && words !== ''
  toast.showNotification(icon, saysItAll ? '' : title, words)
}

import { tellMentioned } from '../notifications/mentions.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Post } from './records.ts'
import { wordsOf } from './words.ts'

/** Notifies the players whom a post names; after an edit, only new ones. Returns who was notified. */
export const tellNamedInPost = (service: Service, author: Player, post: Post, before?: Post) =>
  tellMentioned(service, author, {
    text: wordsOf(post),
    before: before && wordsOf(before),
    type: 'MENTIONED_IN_POST',
    notice: 'mentionedInPost',
    quoted: { type: 'POST', id: post.postId },
    metadata: { postId: post.postId },
  })

/*
 * Mounts the line with one post per row and compares the text of its button, where undefined means
 * that no button is drawn. The rows pair the total with a sample of names that may be shorter.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { testI18n } from '../../../test/i18n.ts'
import type { Post } from '../post.ts'
import PostLikersLine from './PostLikersLine.vue'

const [me, tamsin, brandt] = ['me', 'Tamsin', 'Brandt'].map((displayName) => ({ displayName, userId: displayName }))

test.each<[Partial<Post>, text: string | undefined]>([
  [{ likeCount: 0, likerSample: [tamsin!] }, undefined],
  [{ likeCount: 1, likerSample: [tamsin!] }, 'Liked by Tamsin'],
  [{ likeCount: 2, likerSample: [tamsin!, brandt!] }, 'Liked by Tamsin and Brandt'],
  [{ likeCount: 2, likerSample: [tamsin!] }, 'Liked by Tamsin and 1 other'],
  [{ likeCount: 3, likerSample: [tamsin!, brandt!] }, 'Liked by Tamsin and 2 others'],
  [{ likeCount: 9, reactionCounts: { FUNNY: 4, LIKE: 4, SAD: 1 } }, '9 reactions'],
  // The player has just taken a reaction back; the sample still names them.
  [{ likeCount: 1, likerSample: [me!, brandt!] }, 'Liked by Brandt'],
])('%o', (fields, text) => {
  // The store filled here must be the very one the component reads, so the same instance is made
  // active and installed as a plugin.
  const pinia = createPinia()
  setActivePinia(pinia)
  useAuthenticationStore().currentUser = me
  const post = { postId: 'p1', author: tamsin!, createdAt: '', media: [], commentCount: 0, likeCount: 0, ...fields }
  const line = mount(PostLikersLine, { props: { post }, global: { plugins: [pinia, testI18n()] } })
  const button = line.find('button')
  // Line breaks and indentation in the template would otherwise count as differences in the text.
  expect(button.exists() ? button.text().replaceAll(/\s+/g, ' ') : undefined).toBe(text)
})

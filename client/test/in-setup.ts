import { mount } from '@vue/test-utils'
import { defineComponent } from 'vue'
import { testI18n } from './i18n.ts'

/** Calls a composable as a component would, with the English texts. */
export function inSetup<Result>(use: () => Result): Result {
  let result!: Result
  const Component = defineComponent(() => {
    result = use()
    return () => null
  })
  mount(Component, { global: { plugins: [testI18n()] } })
  return result
}

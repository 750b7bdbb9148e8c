import {
  computed,
  inject,
  onScopeDispose,
  provide,
  shallowRef,
  toValue,
  watchEffect,
  type CSSProperties,
  type InjectionKey,
  type MaybeRefOrGetter,
} from 'vue'

/** Values for the CSS variables of `theme.css`, for each part of the screen. */
export interface PageTheme {
  readonly page: CSSProperties
  /** For dialogs, menus and sheets that the page opens. */
  readonly overlay: CSSProperties
  /** For the navigation, the title bar and the buttons around the page. */
  readonly frame: CSSProperties
  /** The background of the whole document. */
  readonly background: string
}

const PAGE_THEME: InjectionKey<() => PageTheme | undefined> = Symbol('page theme')

/** The theme of the current page, used by the frame around it. */
const shown = shallowRef<PageTheme>()
export const useFrameTheme = () => computed(() => shown.value?.frame)

/** Sets the background of the document, because the body is only as high as the window. */
function setBackground(background = '') {
  document.documentElement.style.background = background
  document.body.style.background = background && 'none'
}

/**
 * Sets the theme of a page, such as a player's profile, while it is shown. Dialogs and menus are drawn at the end of
 * the document, where the page's own styles don't apply, so they and the client's frame read the theme from here.
 */
export function providePageTheme(theme: MaybeRefOrGetter<PageTheme | undefined>) {
  provide(PAGE_THEME, () => toValue(theme))
  watchEffect(() => {
    shown.value = toValue(theme)
    setBackground(shown.value && `${shown.value.background} fixed`)
  })
  onScopeDispose(() => {
    shown.value = undefined
    setBackground()
  })
}

/** For a part of a themed page that keeps our own colours, including its menus and dialogs. */
export const endPageTheme = () => provide(PAGE_THEME, () => undefined)

export function useOverlayTheme(ignored: MaybeRefOrGetter<boolean> = false) {
  const theme = inject(PAGE_THEME, () => undefined)
  return computed(() => (toValue(ignored) ? undefined : theme()?.overlay))
}

/*
 * Runs the frame and its overlays in a real browser, with a fake service and a fake desktop
 * bridge, since focus, hovering and window widths matter here. Each test opens the feed through
 * openFeed, then drives the page by store, shared modal flags or real input. What appears is
 * waited for, as dialogs and tooltips come some time after their cause.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, markRaw } from 'vue'
import { createRouter, createWebHistory, RouterView } from 'vue-router'
import '../style.css'
import { useAppStatusStore } from '../core/service/app-status.ts'
import { fakeBridge, fakeService } from '../test/fakes.ts'
import { testI18n } from '../test/i18n.ts'
import AppOverlays from './AppOverlays.vue'
import AppShell from './AppShell.vue'
import { useLegalModals } from './legal/legal-modals.ts'

/**
 * These flags live in the module, outside of the mounted tree, so the tests can open a dialog
 * without a button.
 */
const { openSupport, openTOS } = useLegalModals()
const backButton = () => document.querySelector<HTMLButtonElement>('[data-back-control]')
const element = (selector: string) =>
  vi.waitFor(() => {
    // Throwing is what makes waitFor try again; the selector in the message tells which element
    // never came.
    const found = document.querySelector<HTMLElement>(selector)
    if (!found) throw new Error(`there is no ${selector}`)
    return found
  })

/**
 * Does nothing until openFeed replaces it, so the clean-up also works after a test that failed
 * before mounting.
 */
let unmount = () => {}
afterEach(() => unmount())

/** The whole frame around an empty feed, as the first page of a desktop window. */
async function openFeed() {
  const router = createRouter({
    history: createWebHistory(),
    routes: [{ path: '/:all(.*)', name: 'feed', component: { render: () => h('p', 'Feed') } }],
  })
  // What a pinia plugin returns is added to every store. markRaw keeps the store from wrapping the
  // router in a reactive proxy.
  const pinia = createPinia().use(() => ({ router: markRaw(router) }))
  const plugins = [pinia, router, testI18n()]
  // Attached to the body because the helpers search the document and focus needs connected
  // elements. Test utils replace transitions by stubs unless told not to, and here the real ones
  // shall run.
  const shown = mount(
    { render: () => [h(AppShell, () => h(RouterView)), h(AppOverlays)] },
    { attachTo: document.body, global: { plugins, stubs: { transition: false } } },
  )
  unmount = () => shown.unmount()
  await router.isReady()
  await element('.app-topbar')
}

let desktop: ReturnType<typeof fakeBridge>
beforeEach(() => {
  fakeService({})
  desktop = fakeBridge()
})

test('on the first page, back is there for an open dialog alone', async () => {
  await page.viewport(1280, 800)
  await openFeed()
  expect(backButton()?.disabled).toBe(true)
  // Kept for the end of the test: closing the dialog by the back control must not move to another
  // address.
  const { href } = location
  openSupport()
  await element('[role="dialog"]')
  await userEvent.hover(await element('[data-back-control]'))
  expect((await element('[role="tooltip"]')).textContent).toBe('Close')
  await userEvent.click(await element('[data-back-control]'))
  await vi.waitFor(() => expect(document.querySelector('[role="dialog"]')).toBeNull())
  expect(location.href).toBe(href)
})

test('a required update leaves no way back', async () => {
  await openFeed()
  openSupport()
  // The dialog has to be open before the update arrives, or the test would not show that it loses
  // its way back.
  await vi.waitFor(() => expect(backButton()?.disabled).toBe(false))
  useAppStatusStore().applyFloorChange({ value: '99.0.0' })
  expect((await element('[role="alertdialog"] h1')).textContent).toBe('Update Required')
  expect(backButton()?.disabled).toBe(true)

  // Nor one by keyboard or pointer, past the dialog that was open.
  for (let press = 0; press < 6; press++) {
    // Checked after every press, as focus could slip out to the frame or the older dialog at any
    // one of them.
    await userEvent.tab()
    expect(document.activeElement?.closest('[role="alertdialog"]')).not.toBeNull()
  }
  await userEvent.click(page.getByRole('button', { name: 'Use Web Version' }))
  expect(desktop.bridge.openExternalAuth).toHaveBeenCalledWith('https://site.test')
})

test('a required update is looked for while somebody reads the terms', async () => {
  await openFeed()
  openTOS()
  await element('[role="dialog"]')
  useAppStatusStore().applyFloorChange({ value: '99.0.0' })
  // The search for an update starts at once, but the alert does not cover the text being read.
  await vi.waitFor(() => expect(desktop.bridge.updater.check).toHaveBeenCalledOnce())
  expect(document.querySelector('[role="alertdialog"]')).toBeNull()
})

test('at 768 px the rail becomes the capsule, whose words go after a while', async () => {
  // One pixel above the limit, so that the next resize shows 768 itself to be the first width with
  // the capsule.
  await page.viewport(769, 800)
  await openFeed()
  expect(document.querySelector('.capsule')).toBeNull()
  await page.viewport(768, 800)
  const capsule = await element('.capsule')
  expect(capsule.textContent).toContain('Explore')
  await vi.waitFor(() => expect(capsule.className).toContain('condensed'))
  // Scrolling brings the words back.
  window.dispatchEvent(new Event('wheel'))
  await vi.waitFor(() => expect(capsule.className).not.toContain('condensed'))
})

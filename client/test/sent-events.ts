// Runs before every test file of the client, also in a real browser.
// Vue ignores an event if two elements hear it and were drawn in the same millisecond. Tests that send events are that
// quick, players aren't. Real clicks keep Vue's rule, or tests would hear what players don't.
Object.defineProperty(Event.prototype, '_vts', {
  get(this: Event) {
    return this.isTrusted ? undefined : Infinity
  },
  set(this: Event, value: number) {
    Object.defineProperty(this, '_vts', { value })
  },
  configurable: true,
})

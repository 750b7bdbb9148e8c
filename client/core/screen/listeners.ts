import { camelize, getCurrentInstance, toHandlerKey } from 'vue'

/** Which events of this component its parent listens to: what nobody would carry out is not offered. */
export function useListeners<Event extends string>() {
  const instance = getCurrentInstance()
  return (event: Event) => Boolean(instance?.vnode.props?.[toHandlerKey(camelize(event))])
}

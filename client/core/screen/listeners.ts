import { camelize, getCurrentInstance, toHandlerKey } from 'vue'

/** Which events of this component its parent listens to, so that it can hide buttons that would do nothing. */
export function useListeners<Event extends string>() {
  const instance = getCurrentInstance()
  return (event: Event) => Boolean(instance?.vnode.props?.[toHandlerKey(camelize(event))])
}

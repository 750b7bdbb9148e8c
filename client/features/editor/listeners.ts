export { useListeners } from '../../core/listeners.ts'

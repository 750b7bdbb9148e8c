import { useConfig } from '../../core/config.ts'

export const CALLBACK_PORT = 33_418
const withoutSlashes = (address: string) => address.trim().replace(/\/+$/, '')

/** What an assistant must know to connect to the service that this client uses. */
export function serverAccess() {
  const { serviceUrl, assistants } = useConfig()
  const own = withoutSlashes(serviceUrl)
  const [usual] = assistants
  const known = assistants.find((each) => withoutSlashes(each.serviceUrl) === own) ?? usual
  return {
    serverUrl: `${own || withoutSlashes(usual?.serviceUrl ?? '')}/mcp`,
    clientId: known?.clientId ?? '',
  }
}
export type ServerAccess = ReturnType<typeof serverAccess>

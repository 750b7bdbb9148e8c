import { api, authJsonConfig } from '../../core/service/http.ts'

const BASE = '/api/style-assets'

/** Which of these pictures the service no longer has. */
export async function findMissingStyleAssets(ids: readonly string[]): Promise<readonly string[]> {
  const { missing } = await api.post<{ missing?: unknown }>(`${BASE}/missing`, { ids }, authJsonConfig())
  return Array.isArray(missing) ? missing.filter((id) => typeof id === 'string') : []
}

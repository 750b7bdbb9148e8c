import { buildClient } from './build.mjs'

/** Flows show the client as it is now, not as it was built last. */
export default async function buildForFlows() {
  if (!(await buildClient())) throw new Error('The client could not be built')
}

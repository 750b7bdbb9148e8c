import { buildClient } from './build.mjs'

/** Builds the client before the flows, so that they test the present sources. */
export default async function buildForFlows() {
  if (!(await buildClient())) throw new Error('The client could not be built')
}

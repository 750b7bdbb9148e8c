/**
 * Holds no calls itself; as an interface, it is open to declaration merging.
 */
export interface ManagementCalls {}

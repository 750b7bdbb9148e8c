export interface ActivityCalls {}

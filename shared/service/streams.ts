export interface StreamCalls {}

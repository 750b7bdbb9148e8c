export interface ConfigCalls {}

export interface StylePackCalls {}

export interface SearchCalls {}

export interface CreatorCalls {}

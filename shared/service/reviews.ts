export interface ReviewCalls {}

export interface PostCalls {}

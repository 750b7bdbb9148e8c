export interface CommentCalls {}

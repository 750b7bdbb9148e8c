export interface RenderCalls {}

export interface CareerCalls {}

export interface PathlumeCalls {}

export interface IntegrationCalls {}

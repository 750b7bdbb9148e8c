export interface StyleAssetCalls {}

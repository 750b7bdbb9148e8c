/**
 * The values by which a tab of the editor's dock is identified.
 */
export type DockTab = 'timeline' | 'rules' | 'captions'

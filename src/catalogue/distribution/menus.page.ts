/*
 * Registers two pages titled Menus that open the same console. Their keys differ, and only the
 * first names a `menuOption`.
 */
import { Megaphone } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

/**
 * Shared, so both entries open one module.
 */
const load = () => import('./MenusConsole')

export default [
  officePage({
    key: 'menus',
    title: 'Menus',
    icon: Megaphone,
    portals: ['customer'],
    menuOption: 'ops.menus_distribution',
    words: 'publish share branches',
    load,
  }),
  officePage({
    key: 'menu-distribution',
    title: 'Menus',
    icon: Megaphone,
    portals: ['customer'],
    words: 'publish share branches',
    load,
  }),
]

/*
 * Renders one of three guest pages straight into the document, without a router; the caller picks
 * the page and supplies its props.
 */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { type RemoteCountProps, RemoteCountScreen } from '../count/RemoteCountScreen'
import './join.css'
import { JoinPage, type JoinPageProps } from './JoinPage'
import { VoucherPage, type VoucherPageProps } from './VoucherPage'

/**
 * Needs an element with the id `root`, and makes a new React root at each call, so one call per
 * page load.
 */
const show = (page: ReactNode) => createRoot(document.getElementById('root')!).render(page)

export const showJoinPage = (props: JoinPageProps) => show(<JoinPage {...props} />)
export const showVoucher = (props: VoucherPageProps) => show(<VoucherPage {...props} />)
export const showCount = (props: RemoteCountProps) => show(<RemoteCountScreen {...props} />)

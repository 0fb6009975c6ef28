// Written from the running schema by "npm run backend:types"; changes by hand are lost.

export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

/** `Needed` names the columns that an insert can't leave out, `Computed` those that nobody writes. */
type Table<Row, Needed extends keyof Row, Computed extends keyof Row, Links> = {
  Row: Row
  Insert: { [Name in Needed]: Row[Name] } & { [Name in Exclude<keyof Row, Needed | Computed>]?: Row[Name] }
  Update: { [Name in Exclude<keyof Row, Computed>]?: Row[Name] }
  Relationships: Links
}

type Link<Key, Columns, Relation, Referenced, OneToOne = false> = {
  foreignKeyName: Key
  columns: Columns
  isOneToOne: OneToOne
  referencedRelation: Relation
  referencedColumns: Referenced
}

export type Database = {
  public: {
    Tables: {
      academy_articles: Table<{
        article_type: string
        category_id: string
        content: string | null
        created_at: string
        id: string
        is_published: boolean
        portal_levels: string[]
        read_time_minutes: number | null
        slug: string | null
        sort_order: number
        summary: string | null
        tags: string[]
        title: string
        video_url: string | null
      }, 'category_id' | 'title', never, [
        Link<'academy_articles_category_id_fkey', ['category_id'], 'academy_categories', ['id']>,
      ]>
      academy_categories: Table<{
        created_at: string
        description: string | null
        icon: string | null
        id: string
        name: string
        portal_levels: string[]
        sort_order: number
      }, 'name', never, []>
      academy_progress: Table<{
        article_id: string
        completed: boolean
        completed_at: string | null
        created_at: string
        id: string
        user_id: string
      }, 'article_id' | 'user_id', never, [
        Link<'academy_progress_article_id_fkey', ['article_id'], 'academy_articles', ['id']>,
        Link<'academy_progress_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      accounting_books: Table<{
        branch_id: string | null
        created_at: string
        currency: string
        customer_id: string
        franchisee_id: string | null
        id: string
        is_active: boolean
        name: string
        scope_type: string
      }, 'customer_id' | 'name', never, [
        Link<'accounting_books_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'accounting_books_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'accounting_books_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'accounting_books_franchisee_id_fkey', ['franchisee_id'], 'franchisees', ['id']>,
      ]>
      accounts: Table<{
        account_code: string
        account_type: string
        balance: number
        book_id: string
        created_at: string
        id: string
        is_active: boolean
        is_vat_account: boolean
        name: string
        parent_id: string | null
        sub_type: string | null
      }, 'account_code' | 'account_type' | 'book_id' | 'name', never, [
        Link<'accounts_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'accounts_parent_id_fkey', ['parent_id'], 'accounts', ['id']>,
      ]>
      ai_test_results: Table<{
        created_at: string
        id: string
        results: Json | null
        status: string | null
        test_scope: string | null
        test_type: string | null
      }, never, never, []>
      analytics_events: Table<{
        browser: string | null
        city: string | null
        country: string | null
        created_at: string
        device_type: string | null
        duration_ms: number | null
        event_name: string
        fbclid: string | null
        full_url: string | null
        gclid: string | null
        id: string
        language: string | null
        os: string | null
        path: string | null
        referrer: string | null
        referrer_host: string | null
        screen: string | null
        session_id: string | null
        utm_campaign: string | null
        utm_content: string | null
        utm_medium: string | null
        utm_source: string | null
        utm_term: string | null
        visitor_id: string | null
      }, 'event_name', never, []>
      analytics_settings: Table<{
        created_at: string
        ga4_measurement_id: string | null
        google_ads_conversion_id: string | null
        google_ads_conversion_label: string | null
        id: string
        meta_capi_enabled: boolean
        meta_pixel_id: string | null
        plausible_domain: string | null
        tenant_id: string | null
      }, never, never, [
        Link<'analytics_settings_tenant_id_fkey', ['tenant_id'], 'clients', ['id'], true>,
        Link<'analytics_settings_tenant_id_fkey', ['tenant_id'], 'customers', ['id'], true>,
      ]>
      approval_actions: Table<{
        acted_by: string | null
        action: string
        created_at: string
        id: string
        reason: string | null
        request_id: string
      }, 'action' | 'request_id', never, [
        Link<'approval_actions_acted_by_fkey', ['acted_by'], 'profiles', ['id']>,
        Link<'approval_actions_request_id_fkey', ['request_id'], 'approval_requests', ['id']>,
      ]>
      approval_requests: Table<{
        created_at: string
        entity_id: string | null
        entity_type: string | null
        expires_at: string | null
        id: string
        payload: Json
        request_type: string
        requested_by: string | null
        status: string
        store_id: string | null
        tenant_id: string
        updated_at: string
      }, 'request_type' | 'tenant_id', never, [
        Link<'approval_requests_requested_by_fkey', ['requested_by'], 'profiles', ['id']>,
        Link<'approval_requests_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'approval_requests_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'approval_requests_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      approved_substitutions: Table<{
        approved_at: string | null
        created_at: string
        effective_from: string | null
        effective_to: string | null
        id: string
        max_substitution_ratio: number | null
        notes: string | null
        original_product_id: string | null
        status: string | null
        substitute_product_id: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'approved_substitutions_original_product_id_fkey', ['original_product_id'], 'products', ['id']>,
        Link<'approved_substitutions_substitute_product_id_fkey', ['substitute_product_id'], 'products', ['id']>,
        Link<'approved_substitutions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'approved_substitutions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      audit_logs: Table<{
        action_type: string
        branch_id: string | null
        created_at: string
        customer_id: string | null
        id: string
        new_data: Json | null
        old_data: Json | null
        record_id: string | null
        table_name: string | null
        user_id: string | null
      }, 'action_type', never, [
        Link<'audit_logs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'audit_logs_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      availability_templates: Table<{
        created_at: string
        created_by: string | null
        days_of_week: number[] | null
        description: string | null
        id: string
        is_active: boolean
        name: string
        tenant_id: string
        time_slots: Json | null
      }, 'name' | 'tenant_id', never, [
        Link<'availability_templates_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'availability_templates_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'availability_templates_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      bank_accounts: Table<{
        account_number: string | null
        bank_name: string | null
        book_id: string
        branch_code: string | null
        created_at: string
        current_balance: number
        id: string
        is_active: boolean
        linked_gl_account_id: string | null
        name: string
        opening_balance: number
      }, 'book_id' | 'name', never, [
        Link<'bank_accounts_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'bank_accounts_linked_gl_account_id_fkey', ['linked_gl_account_id'], 'accounts', ['id']>,
      ]>
      bank_rules: Table<{
        book_id: string
        created_at: string
        gl_account_id: string
        id: string
        is_active: boolean
        match_type: string
        match_value: string
        name: string
        priority: number
      }, 'book_id' | 'gl_account_id' | 'match_value' | 'name', never, [
        Link<'bank_rules_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'bank_rules_gl_account_id_fkey', ['gl_account_id'], 'accounts', ['id']>,
      ]>
      bank_transactions: Table<{
        amount: number
        applied_rule_id: string | null
        bank_account_id: string
        created_at: string
        description: string | null
        id: string
        imported_raw_text: string | null
        is_reconciled: boolean
        matched_journal_entry_id: string | null
        reference: string | null
        suggested_gl_account_id: string | null
        transaction_date: string
        transaction_type: string | null
      }, 'bank_account_id', never, [
        Link<'bank_transactions_applied_rule_id_fkey', ['applied_rule_id'], 'bank_rules', ['id']>,
        Link<'bank_transactions_bank_account_id_fkey', ['bank_account_id'], 'bank_accounts', ['id']>,
        Link<'bank_transactions_matched_journal_entry_id_fkey', ['matched_journal_entry_id'], 'journal_entries', ['id']>,
        Link<'bank_transactions_suggested_gl_account_id_fkey', ['suggested_gl_account_id'], 'accounts', ['id']>,
      ]>
      barcode_labels: Table<{
        created_at: string
        created_by: string | null
        height_mm: number | null
        id: string
        label_type: string | null
        name: string | null
        show_barcode: boolean
        show_date: boolean
        show_name: boolean
        show_price: boolean
        tenant_id: string
        width_mm: number | null
      }, 'tenant_id', never, [
        Link<'barcode_labels_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'barcode_labels_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'barcode_labels_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      batch_update_items: Table<{
        batch_id: string
        created_at: string
        field_name: string | null
        id: string
        new_value: string | null
        product_id: string
      }, 'batch_id' | 'product_id', never, [
        Link<'batch_update_items_batch_id_fkey', ['batch_id'], 'batch_updates', ['id']>,
        Link<'batch_update_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      batch_updates: Table<{
        activation_date: string | null
        created_at: string
        created_by: string | null
        description: string | null
        executed_at: string | null
        id: string
        name: string
        status: string
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'batch_updates_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'batch_updates_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'batch_updates_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      bi_report_recipient_groups: Table<{
        created_at: string
        customer_id: string
        emails: string[]
        id: string
        name: string
        updated_at: string
        user_id: string | null
      }, 'customer_id' | 'emails' | 'name', never, [
        Link<'bi_report_recipient_groups_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'bi_report_recipient_groups_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'bi_report_recipient_groups_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      bi_report_schedule_runs: Table<{
        audited_at: string | null
        branch_id: string | null
        claimed_at: string | null
        customer_id: string
        due_at: string
        error: string | null
        finished_at: string | null
        id: string
        pdf_bytes: number | null
        recipient_results: Json | null
        recipients: string[] | null
        report_key: string
        schedule_id: string | null
        started_at: string
        status: string
        triggered_by: string | null
      }, 'customer_id' | 'report_key', never, [
        Link<'bi_report_schedule_runs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'bi_report_schedule_runs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'bi_report_schedule_runs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'bi_report_schedule_runs_schedule_id_fkey', ['schedule_id'], 'bi_report_schedules', ['id']>,
      ]>
      bi_report_schedules: Table<{
        branch_id: string | null
        created_at: string
        customer_id: string
        failure_count: number
        filters: Json
        id: string
        is_active: boolean
        last_error: string | null
        last_run_at: string | null
        last_status: string | null
        name: string | null
        recipient_group_ids: string[]
        recipients: string[]
        report_key: string
        schedule_cron: string
        timezone: string
        user_id: string | null
      }, 'customer_id' | 'report_key' | 'schedule_cron', never, [
        Link<'bi_report_schedules_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'bi_report_schedules_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'bi_report_schedules_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'bi_report_schedules_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      bi_saved_views: Table<{
        created_at: string
        dashboard_key: string | null
        filters: Json
        id: string
        is_default: boolean
        name: string
        user_id: string
      }, 'name' | 'user_id', never, [
        Link<'bi_saved_views_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      biometric_audit_log: Table<{
        created_at: string
        device_label: string | null
        email: string | null
        event: string | null
        id: string
        method: string | null
        user_agent: string | null
        user_id: string | null
      }, never, never, [
        Link<'biometric_audit_log_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      blocked_ips: Table<{
        auto_blocked: boolean
        blocked_at: string
        created_at: string
        id: string
        ip_address: string
        is_active: boolean
        reason: string | null
        released_at: string | null
      }, 'ip_address', never, []>
      branch_collection_blocked_ranges: Table<{
        branch_id: string
        created_at: string
        day_of_week: number
        ends_at: string | null
        id: string
        label: string | null
        starts_at: string | null
      }, 'branch_id' | 'day_of_week', never, [
        Link<'branch_collection_blocked_ranges_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      branch_collection_time_slots: Table<{
        branch_id: string
        created_at: string
        day_of_week: number
        ends_at: string | null
        id: string
        is_enabled: boolean
        max_orders: number | null
        starts_at: string | null
      }, 'branch_id' | 'day_of_week', never, [
        Link<'branch_collection_time_slots_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      branch_modifier_groups: Table<{
        branch_id: string
        created_at: string
        display_order_override: number | null
        id: string
        is_enabled: boolean | null
        modifier_group_id: string
      }, 'branch_id' | 'modifier_group_id', never, [
        Link<'branch_modifier_groups_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_modifier_groups_modifier_group_id_fkey', ['modifier_group_id'], 'modifier_groups', ['id']>,
      ]>
      branch_modifier_items: Table<{
        branch_id: string
        created_at: string
        id: string
        is_available: boolean | null
        modifier_item_id: string
        price_adjustment_override: number | null
      }, 'branch_id' | 'modifier_item_id', never, [
        Link<'branch_modifier_items_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_modifier_items_modifier_item_id_fkey', ['modifier_item_id'], 'modifier_items', ['id']>,
      ]>
      branch_online_order_settings: Table<{
        branch_id: string
        created_at: string
        cutoff_minutes: number
        default_max_orders_per_slot: number
        id: string
        is_enabled: boolean
        prep_time_minutes: number
        slot_interval_minutes: number
        updated_at: string
      }, 'branch_id', never, [
        Link<'branch_online_order_settings_branch_id_fkey', ['branch_id'], 'branches', ['id'], true>,
      ]>
      branch_payment_methods: Table<{
        branch_id: string
        created_at: string
        id: string
        is_active: boolean
        payment_method: string
      }, 'branch_id' | 'payment_method', never, [
        Link<'branch_payment_methods_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      branch_printers: Table<{
        assigned_station_id: string | null
        assigned_terminal_id: string | null
        branch_id: string
        client_kind: string | null
        connection_type: string | null
        created_at: string
        id: string
        ip_address: string | null
        is_active: boolean
        last_heartbeat: string | null
        model: string | null
        name: string
        port: number | null
        printer_type: string | null
        qz_printer_name: string | null
        receipt_copies: number
        status: string | null
        usb_vendor_id: string | null
      }, 'branch_id' | 'name', never, [
        Link<'branch_printers_assigned_station_id_fkey', ['assigned_station_id'], 'kitchen_stations', ['id']>,
        Link<'branch_printers_assigned_terminal_id_fkey', ['assigned_terminal_id'], 'terminals', ['id']>,
        Link<'branch_printers_assigned_terminal_id_fkey', ['assigned_terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
        Link<'branch_printers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      branch_products: Table<{
        branch_id: string
        button_color: string | null
        button_icon: string | null
        button_position: number | null
        button_size: string | null
        created_at: string
        id: string
        is_available: boolean
        is_kiosk_visible: boolean | null
        off_with_branch: boolean
        price: number | null
        product_id: string
      }, 'branch_id' | 'product_id', never, [
        Link<'branch_products_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_products_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      branch_stock: Table<{
        average_cost: number | null
        branch_id: string
        counted_at: string | null
        created_at: string
        id: string
        last_restocked_at: string | null
        max_quantity: number | null
        min_quantity: number | null
        product_id: string
        quantity: number
      }, 'branch_id' | 'product_id', never, [
        Link<'branch_stock_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_stock_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      branch_trading_hours: Table<{
        branch_id: string
        closes_at: string | null
        created_at: string
        day_of_week: number
        id: string
        is_closed: boolean
        opens_at: string | null
      }, 'branch_id' | 'day_of_week', never, [
        Link<'branch_trading_hours_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      branch_trading_schedules: Table<{
        branch_id: string
        closed_dates: string[]
        closed_ranges: Json
        closed_weekdays: number[]
        created_at: string
        id: string
        notes: string | null
        tenant_id: string | null
        timezone: string
      }, 'branch_id', never, [
        Link<'branch_trading_schedules_branch_id_fkey', ['branch_id'], 'branches', ['id'], true>,
        Link<'branch_trading_schedules_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'branch_trading_schedules_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      branches: Table<{
        address: string | null
        book_id: string | null
        business_display_name: string | null
        code: string
        complaint_contact_email: string | null
        complaint_contact_name: string | null
        complaint_contact_phone: string | null
        contact_email: string | null
        contact_phone: string | null
        created_at: string
        customer_id: string
        deleting_since: string | null
        franchisee_id: string | null
        id: string
        is_active: boolean
        is_demo: boolean
        is_sandbox: boolean
        is_vat_registered: boolean | null
        latitude: number | null
        logo_url: string | null
        longitude: number | null
        name: string
        ownership_type: string | null
        region_id: string | null
        registered_name: string | null
        registration_number: string | null
        stock_enforcement: string
        stock_management_type: string
        trading_as: string | null
        uses_kds: boolean | null
        vat_number: string | null
      }, 'code' | 'customer_id' | 'name', never, [
        Link<'branches_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'branches_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'branches_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'branches_franchisee_id_fkey', ['franchisee_id'], 'franchisees', ['id']>,
        Link<'branches_region_id_fkey', ['region_id'], 'regions', ['id']>,
      ]>
      breach_notifications: Table<{
        breach_date: string | null
        created_at: string
        data_subjects_affected: number | null
        data_types_affected: string[] | null
        description: string | null
        id: string
        regulator_notified: boolean
        reported_by: string | null
        severity: string
        status: string
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'breach_notifications_reported_by_fkey', ['reported_by'], 'profiles', ['id']>,
        Link<'breach_notifications_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'breach_notifications_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      budgets: Table<{
        account_id: string
        amount: number
        book_id: string
        created_at: string
        fiscal_period_id: string
        id: string
      }, 'account_id' | 'book_id' | 'fiscal_period_id', never, [
        Link<'budgets_account_id_fkey', ['account_id'], 'accounts', ['id']>,
        Link<'budgets_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'budgets_fiscal_period_id_fkey', ['fiscal_period_id'], 'fiscal_periods', ['id']>,
      ]>
      cash_counts: Table<{
        count_type: string | null
        created_at: string
        denomination: number
        id: string
        quantity: number
        session_id: string
        subtotal: number
      }, 'denomination' | 'session_id', never, [
        Link<'cash_counts_session_id_fkey', ['session_id'], 'cash_register_sessions', ['id']>,
      ]>
      cash_reconciliations: Table<{
        card_counted: number | null
        cash_in_drawer: number | null
        client_recon_id: string | null
        created_at: string
        expected_cash: number | null
        id: string
        notes: string | null
        reconciled_at: string | null
        reconciled_by: string | null
        session_id: string | null
        total_card_sales: number | null
        total_cash_sales: number | null
        total_refunds: number | null
        total_sales: number | null
        variance: number | null
      }, never, never, [
        Link<'cash_reconciliations_reconciled_by_fkey', ['reconciled_by'], 'profiles', ['id']>,
        Link<'cash_reconciliations_session_id_fkey', ['session_id'], 'cash_register_sessions', ['id']>,
      ]>
      cash_register_sessions: Table<{
        branch_id: string
        client_session_id: string | null
        closed_at: string | null
        closing_balance: number | null
        created_at: string
        expected_balance: number | null
        id: string
        notes: string | null
        opened_at: string
        opening_balance: number
        reconciled_at: string | null
        session_number: string | null
        status: string
        terminal_id: string | null
        trading_date: string | null
        updated_at: string
        user_id: string | null
        variance: number | null
      }, 'branch_id', never, [
        Link<'cash_register_sessions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'cash_register_sessions_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'cash_register_sessions_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
        Link<'cash_register_sessions_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      catalogue_versions: Table<{
        branch_id: string
        updated_at: string
        version: number
      }, 'branch_id' | 'version', never, [
        Link<'catalogue_versions_branch_id_fkey', ['branch_id'], 'branches', ['id'], true>,
      ]>
      chat_messages: Table<{
        created_at: string
        id: string
        message: string | null
        session_id: string
        user_id: string | null
      }, 'session_id', never, [
        Link<'chat_messages_session_id_fkey', ['session_id'], 'chat_sessions', ['id']>,
        Link<'chat_messages_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      chat_sessions: Table<{
        admin_id: string | null
        created_at: string
        ended_at: string | null
        id: string
        session_code: string | null
        started_at: string
        status: string
        user_id: string | null
      }, never, never, [
        Link<'chat_sessions_admin_id_fkey', ['admin_id'], 'profiles', ['id']>,
        Link<'chat_sessions_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      client_addresses: Table<{
        address_type: string | null
        city: string | null
        client_id: string
        country: string | null
        created_at: string
        delivery_instructions: string | null
        id: string
        is_default: boolean
        line1: string | null
        line2: string | null
        postal_code: string | null
        province: string | null
        tenant_id: string | null
      }, 'client_id', never, [
        Link<'client_addresses_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'client_addresses_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'client_addresses_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'client_addresses_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      client_contacts: Table<{
        client_id: string
        created_at: string
        email: string | null
        full_name: string
        id: string
        is_primary: boolean
        phone: string | null
        role: string | null
        tenant_id: string | null
      }, 'client_id' | 'full_name', never, [
        Link<'client_contacts_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'client_contacts_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'client_contacts_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'client_contacts_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      client_documents: Table<{
        checksum_sha256: string | null
        client_id: string
        created_at: string
        document_name: string | null
        document_type: string | null
        expires_on: string | null
        id: string
        issued_on: string | null
        lawful_basis: string | null
        mime_type: string | null
        size_bytes: number | null
        storage_path: string | null
        storage_provider: string | null
        storage_region: string | null
        tenant_id: string | null
        uploaded_at: string | null
      }, 'client_id', never, [
        Link<'client_documents_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'client_documents_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'client_documents_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'client_documents_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      client_notes: Table<{
        body: string
        client_id: string
        created_at: string
        id: string
        note_type: string | null
        tenant_id: string | null
      }, 'body' | 'client_id', never, [
        Link<'client_notes_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'client_notes_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'client_notes_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'client_notes_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      client_statements: Table<{
        closing_balance: number
        created_at: string
        debtor_id: string
        emailed_at: string | null
        id: string
        line_items: Json
        opening_balance: number
        statement_date: string
        tenant_id: string
        total_invoiced: number
        total_paid: number
      }, 'debtor_id' | 'tenant_id', never, [
        Link<'client_statements_debtor_id_fkey', ['debtor_id'], 'client_cards', ['id']>,
        Link<'client_statements_debtor_id_fkey', ['debtor_id'], 'fin_customers', ['id']>,
        Link<'client_statements_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'client_statements_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      combo_group_items: Table<{
        created_at: string
        display_order: number | null
        group_id: string
        id: string
        is_default: boolean
        price_adjustment: number | null
        product_id: string
      }, 'group_id' | 'product_id', never, [
        Link<'combo_group_items_group_id_fkey', ['group_id'], 'combo_groups', ['id']>,
        Link<'combo_group_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      combo_groups: Table<{
        combo_id: string
        created_at: string
        display_order: number | null
        id: string
        max_select: number | null
        min_select: number | null
        name: string | null
      }, 'combo_id', never, [
        Link<'combo_groups_combo_id_fkey', ['combo_id'], 'combos', ['id']>,
      ]>
      combos: Table<{
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        name: string
        price: number | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'combos_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'combos_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      commissary_transfer_headers: Table<{
        commissary_branch_id: string | null
        created_at: string
        destination_branch_id: string | null
        dispatched_at: string | null
        id: string
        notes: string | null
        received_at: string | null
        status: string
        tenant_id: string
        transfer_number: string | null
      }, 'tenant_id', never, [
        Link<'commissary_transfer_headers_commissary_branch_id_fkey', ['commissary_branch_id'], 'branches', ['id']>,
        Link<'commissary_transfer_headers_destination_branch_id_fkey', ['destination_branch_id'], 'branches', ['id']>,
        Link<'commissary_transfer_headers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'commissary_transfer_headers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      company_options: Table<{
        branch_id: string | null
        created_at: string
        enabled: boolean
        id: string
        option_key: string
        tenant_id: string
      }, 'enabled' | 'option_key' | 'tenant_id', never, [
        Link<'company_options_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'company_options_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'company_options_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      cookie_consent_log: Table<{
        analytics: boolean
        consent_given: boolean | null
        consent_version: string | null
        created_at: string
        essential: boolean
        id: string
        marketing: boolean
        session_id: string | null
      }, never, never, []>
      credit_note_items: Table<{
        created_at: string
        credit_note_id: string
        description: string | null
        id: string
        line_no: number | null
        line_total_excl: number | null
        product_id: string | null
        quantity: number
        subtotal: number | null
        unit_price: number
        vat_amount: number | null
        vat_rate: number | null
      }, 'credit_note_id', never, [
        Link<'credit_note_items_credit_note_id_fkey', ['credit_note_id'], 'credit_notes', ['id']>,
        Link<'credit_note_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      credit_notes: Table<{
        amount: number
        book_id: string
        branch_id: string | null
        created_at: string
        created_by: string | null
        credit_date: string
        credit_note_number: string | null
        customer_id: string | null
        goods_came_back: boolean
        id: string
        journal_entry_id: string | null
        notes: string | null
        original_invoice_id: string | null
        status: string
        vat_amount: number
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'book_id', never, [
        Link<'credit_notes_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'credit_notes_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'credit_notes_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'credit_notes_customer_id_fkey', ['customer_id'], 'client_cards', ['id']>,
        Link<'credit_notes_customer_id_fkey', ['customer_id'], 'fin_customers', ['id']>,
        Link<'credit_notes_journal_entry_id_fkey', ['journal_entry_id'], 'journal_entries', ['id']>,
        Link<'credit_notes_original_invoice_id_fkey', ['original_invoice_id'], 'sales_invoices', ['id']>,
        Link<'credit_notes_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      creditor_payments: Table<{
        amount: number
        book_id: string
        created_at: string
        created_by: string | null
        id: string
        method: string | null
        payment_date: string
        reference: string | null
        supplier_id: string
      }, 'amount' | 'book_id' | 'supplier_id', never, [
        Link<'creditor_payments_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'creditor_payments_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'creditor_payments_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'creditor_payments_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
      ]>
      csv_import_batches: Table<{
        branch_id: string | null
        collision_policy: string | null
        committed_at: string | null
        committed_rows: number | null
        created_at: string
        created_by: string | null
        customer_id: string
        entity_type: string | null
        failed_rows: number | null
        file_name: string | null
        id: string
        invalid_rows: number | null
        legacy_source: string | null
        overwritten_rows: number | null
        patron_dedup_key: string | null
        skipped_rows: number | null
        status: string | null
        total_rows: number | null
        valid_rows: number | null
      }, 'customer_id', never, [
        Link<'csv_import_batches_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'csv_import_batches_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'csv_import_batches_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'csv_import_batches_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      csv_import_collisions: Table<{
        batch_id: string
        created_at: string
        decided_at: string | null
        decided_by: string | null
        decision: string | null
        entity_type: string | null
        existing_snapshot: Json | null
        id: string
        incoming_snapshot: Json | null
        match_key: string | null
        match_value: string | null
        record_id: string | null
        written_snapshot: Json | null
      }, 'batch_id', never, [
        Link<'csv_import_collisions_batch_id_fkey', ['batch_id'], 'csv_import_batches', ['id']>,
        Link<'csv_import_collisions_decided_by_fkey', ['decided_by'], 'profiles', ['id']>,
      ]>
      csv_import_staging: Table<{
        batch_id: string
        created_at: string
        decision: string | null
        id: string
        mapped_payload: Json | null
        raw_payload: Json | null
        record_id: string | null
        row_number: number
        validation_errors: Json | null
        validation_status: string | null
        written: string | null
      }, 'batch_id' | 'row_number', never, [
        Link<'csv_import_staging_batch_id_fkey', ['batch_id'], 'csv_import_batches', ['id']>,
      ]>
      customer_app_settings: Table<{
        accent_color: string | null
        app_description: string | null
        app_display_name: string | null
        app_status: string
        community_enabled: boolean
        created_at: string
        customer_id: string
        dependent_profiles_enabled: boolean
        enabled_branch_ids: string[]
        id: string
        logo_url: string | null
        loyalty_enabled: boolean
        loyalty_label: string | null
        marketing_push_enabled: boolean
        online_ordering_enabled: boolean
        payments_enabled: boolean
        primary_color: string | null
        privacy_url: string | null
        push_notifications_enabled: boolean
        qr_member_code_enabled: boolean
        secondary_color: string | null
        splash_image_url: string | null
        support_email: string | null
        support_phone: string | null
        support_tickets_enabled: boolean
        tenant_slug: string | null
        terms_url: string | null
        wallet_balance_enabled: boolean
        wallet_enabled: boolean
        wallet_label: string | null
        wallet_payment_authorization_enabled: boolean
        wallet_support_enabled: boolean
        wallet_topup_amount_options_cents: Json | null
        wallet_topup_daily_cap_cents: number | null
        wallet_topup_max_cents: number | null
        wallet_topup_min_cents: number | null
        wallet_topups_enabled: boolean
      }, 'customer_id', never, [
        Link<'customer_app_settings_customer_id_fkey', ['customer_id'], 'clients', ['id'], true>,
        Link<'customer_app_settings_customer_id_fkey', ['customer_id'], 'customers', ['id'], true>,
      ]>
      customer_display_media: Table<{
        branch_id: string | null
        caption: string | null
        created_at: string
        customer_id: string
        id: string
        image_url: string
        is_active: boolean
        sort_order: number
      }, 'customer_id' | 'image_url', never, [
        Link<'customer_display_media_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'customer_display_media_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'customer_display_media_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      customers: Table<{
        address: string | null
        business_display_name: string | null
        business_type: string | null
        code: string | null
        complaint_contact_email: string | null
        complaint_contact_name: string | null
        complaint_contact_phone: string | null
        contact_email: string | null
        contact_phone: string | null
        created_at: string
        deleting_since: string | null
        demo_tenant_id: string | null
        email: string | null
        id: string
        is_active: boolean
        is_demo: boolean
        is_vat_registered: boolean
        logo_url: string | null
        menu_control_level: string | null
        name: string
        paye_reference: string | null
        phone: string | null
        registered_name: string | null
        registration_number: string | null
        trading_as: string | null
        uif_reference: string | null
        vat_number: string | null
      }, 'name', 'email' | 'phone', [
        Link<'customers_demo_tenant_id_fkey', ['demo_tenant_id'], 'clients', ['id']>,
        Link<'customers_demo_tenant_id_fkey', ['demo_tenant_id'], 'customers', ['id']>,
      ]>
      data_retention_policies: Table<{
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        last_purged_at: string | null
        retention_days: number
        table_name: string
        tenant_id: string
      }, 'retention_days' | 'table_name' | 'tenant_id', never, [
        Link<'data_retention_policies_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'data_retention_policies_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      day_end_audit_log: Table<{
        action: string
        branch_id: string | null
        cash_session_id: string | null
        created_at: string
        id: string
        metadata: Json
        notes: string | null
        performed_by: string | null
        performed_by_name: string | null
        tenant_id: string | null
        terminal_id: string | null
        trading_date: string | null
      }, 'action', never, [
        Link<'day_end_audit_log_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'day_end_audit_log_performed_by_fkey', ['performed_by'], 'profiles', ['id']>,
        Link<'day_end_audit_log_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'day_end_audit_log_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'day_end_audit_log_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'day_end_audit_log_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      day_end_closure_tombstones: Table<{
        action: string | null
        actor_label: string | null
        branch_id: string
        client_closure_id: string | null
        closure_id: string | null
        created_at: string
        id: string
        reason: string | null
        tenant_id: string | null
        trading_date: string
      }, 'branch_id' | 'trading_date', never, [
        Link<'day_end_closure_tombstones_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'day_end_closure_tombstones_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'day_end_closure_tombstones_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      day_end_closures: Table<{
        branch_id: string
        card_counted: number | null
        card_sales: number
        card_variance: number | null
        cash_counted: number | null
        cash_expected: number | null
        cash_sales: number
        client_closure_id: string | null
        closed_at: string | null
        closed_by: string | null
        covered_dates: string[] | null
        created_at: string
        id: string
        is_combined_window: boolean
        notes: string | null
        offline_sync_status: string | null
        offline_synced_at: string | null
        opening_float: number
        other_days_cash: number | null
        reopen_reason: string | null
        reopened_at: string | null
        settled_at: string | null
        status: string
        tenant_id: string | null
        tills_counted: number | null
        total_revenue: number
        trading_date: string
        transaction_count: number
        variance: number | null
      }, 'branch_id' | 'trading_date', never, [
        Link<'day_end_closures_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'day_end_closures_closed_by_fkey', ['closed_by'], 'profiles', ['id']>,
        Link<'day_end_closures_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'day_end_closures_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      debtor_billing_profiles: Table<{
        bank_account_holder: string | null
        bank_account_number: string | null
        bank_account_type: string | null
        bank_branch_code: string | null
        bank_name: string | null
        billing_address: string | null
        billing_contact_name: string | null
        billing_email: string | null
        billing_phone: string | null
        created_at: string
        debit_order_active: boolean
        debit_order_day: number | null
        debtor_code: string
        id: string
        notes: string | null
        payfast_token: string | null
        payfast_token_active: boolean
        payment_method: string | null
        send_proforma: boolean
        send_tax_invoice: boolean
        tenant_id: string
        vat_number: string | null
      }, 'debtor_code' | 'tenant_id', never, [
        Link<'debtor_billing_profiles_tenant_id_fkey', ['tenant_id'], 'clients', ['id'], true>,
        Link<'debtor_billing_profiles_tenant_id_fkey', ['tenant_id'], 'customers', ['id'], true>,
      ]>
      delivery_menu_sync_logs: Table<{
        created_at: string
        id: string
        items_failed: number | null
        items_synced: number | null
        started_at: string | null
        status: string | null
        sync_type: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'delivery_menu_sync_logs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_menu_sync_logs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      delivery_note_items: Table<{
        created_at: string
        delivery_note_id: string
        description: string | null
        id: string
        line_no: number | null
        line_total_excl: number | null
        picked_at: string | null
        picked_by: string | null
        product_id: string | null
        quantity: number
        quantity_ordered: number | null
        quantity_picked: number | null
        sales_order_line_id: string | null
        tenant_id: string
        unit_price_excl: number | null
        vat_rate: number | null
      }, 'delivery_note_id' | 'tenant_id', never, [
        Link<'delivery_note_items_delivery_note_id_fkey', ['delivery_note_id'], 'delivery_notes', ['id']>,
        Link<'delivery_note_items_picked_by_fkey', ['picked_by'], 'profiles', ['id']>,
        Link<'delivery_note_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'delivery_note_items_sales_order_line_id_fkey', ['sales_order_line_id'], 'sales_order_lines', ['id']>,
        Link<'delivery_note_items_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_note_items_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      delivery_notes: Table<{
        branch_id: string | null
        created_at: string
        created_by: string | null
        customer_name: string
        delivered_at: string | null
        delivered_by: string | null
        delivery_address: string | null
        dispatched_at: string | null
        id: string
        note_number: string | null
        notes: string | null
        recipient_name: string | null
        signature_data: string | null
        status: string
        tenant_id: string
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'customer_name' | 'tenant_id', never, [
        Link<'delivery_notes_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'delivery_notes_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'delivery_notes_delivered_by_fkey', ['delivered_by'], 'profiles', ['id']>,
        Link<'delivery_notes_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_notes_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'delivery_notes_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      delivery_orders: Table<{
        branch_id: string
        created_at: string
        customer_name: string
        customer_phone: string | null
        delivered_at: string | null
        delivery_address: string
        delivery_notes: string | null
        dispatched_at: string | null
        driver_name: string | null
        driver_phone: string | null
        id: string
        order_number: string | null
        status: string
        tenant_id: string | null
      }, 'branch_id' | 'customer_name' | 'delivery_address', never, [
        Link<'delivery_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'delivery_orders_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_orders_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      delivery_platform_stores: Table<{
        branch_id: string
        created_at: string
        id: string
        is_active: boolean
        platform: string | null
        platform_id: string
        platform_store_id: string
        tenant_id: string | null
      }, 'branch_id' | 'platform_id' | 'platform_store_id', never, [
        Link<'delivery_platform_stores_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'delivery_platform_stores_platform_id_fkey', ['platform_id'], 'delivery_platforms', ['id']>,
        Link<'delivery_platform_stores_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_platform_stores_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      delivery_platforms: Table<{
        auto_accept: boolean
        config: Json
        created_at: string
        default_prep_minutes: number | null
        id: string
        is_active: boolean
        platform: string
        tenant_id: string
        webhook_secret: string | null
      }, 'platform' | 'tenant_id', never, [
        Link<'delivery_platforms_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'delivery_platforms_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      demo_activity_log: Table<{
        created_at: string
        id: string
        module: string | null
        tenant_id: string | null
      }, never, never, [
        Link<'demo_activity_log_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'demo_activity_log_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      demo_seed_audit: Table<{
        business_type: string | null
        created_at: string
        duration_ms: number | null
        error_message: string | null
        error_stack: string | null
        id: string
        log: Json | null
        mode: string | null
        phase: string | null
        readiness: Json | null
        status: string
        tenant_id: string | null
        user_id: string | null
      }, never, never, [
        Link<'demo_seed_audit_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'demo_seed_audit_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'demo_seed_audit_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      department_groups: Table<{
        button_color: string | null
        button_icon: string | null
        created_at: string
        description: string | null
        id: string
        image_url: string | null
        is_active: boolean
        name: string
        parent_id: string | null
        show_on_pos: boolean
        sort_order: number | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'department_groups_parent_id_fkey', ['parent_id'], 'department_groups', ['id']>,
        Link<'department_groups_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'department_groups_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      deposit_items: Table<{
        barcode: string | null
        created_at: string
        deposit_amount: number | null
        id: string
        is_active: boolean
        name: string
        sku: string | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'deposit_items_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'deposit_items_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      depreciation_runs: Table<{
        assets_count: number
        book_id: string
        created_at: string
        id: string
        period_end_date: string
        total_depreciation: number
      }, 'book_id' | 'period_end_date', never, [
        Link<'depreciation_runs_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      desktop_force_updates: Table<{
        active: boolean
        branch_id: string | null
        countdown_seconds: number
        created_at: string
        created_by: string | null
        customer_id: string
        id: string
        reason: string | null
        target_version: string | null
        terminal_id: string | null
      }, 'customer_id', never, [
        Link<'desktop_force_updates_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'desktop_force_updates_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'desktop_force_updates_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'desktop_force_updates_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'desktop_force_updates_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'desktop_force_updates_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      desktop_update_events: Table<{
        created_at: string
        detail: string | null
        force_update_id: string | null
        forced: boolean
        from_version: string | null
        id: string
        phase: string | null
        status: string | null
        terminal_id: string | null
        to_version: string | null
      }, never, never, [
        Link<'desktop_update_events_force_update_id_fkey', ['force_update_id'], 'desktop_force_updates', ['id']>,
        Link<'desktop_update_events_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'desktop_update_events_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      discount_rules: Table<{
        created_at: string
        id: string
        is_active: boolean
        name: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'discount_rules_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'discount_rules_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      document_layouts: Table<{
        accent_colour: string | null
        bank_account_id: string | null
        branch_id: string | null
        buyer_identifier_types: string[]
        created_at: string
        doc_type: string
        footer_note: string | null
        header_note: string | null
        id: string
        is_default: boolean
        logo_url: string | null
        name: string | null
        seller_identifier_types: string[]
        show_banking: boolean
        show_batch_expiry: boolean
        show_unit_serials: boolean
        tenant_id: string
        terms_text: string | null
        vat_mode: string | null
      }, 'doc_type' | 'tenant_id', never, [
        Link<'document_layouts_bank_account_id_fkey', ['bank_account_id'], 'bank_accounts', ['id']>,
        Link<'document_layouts_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'document_layouts_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'document_layouts_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      document_line_units: Table<{
        batch_id: string | null
        created_at: string
        doc_id: string
        doc_line_id: string
        doc_type: string
        id: string
        is_sandbox: boolean
        quantity: number
        tenant_id: string
        unit_id: string | null
      }, 'doc_id' | 'doc_line_id' | 'doc_type' | 'tenant_id', never, [
        Link<'document_line_units_batch_id_fkey', ['batch_id'], 'stock_batch_list', ['id']>,
        Link<'document_line_units_batch_id_fkey', ['batch_id'], 'stock_batches', ['id']>,
        Link<'document_line_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'document_line_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'document_line_units_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'document_line_units_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      drawer_payouts: Table<{
        amount: number
        banking_bag_number: string | null
        banking_destination: string | null
        branch_id: string
        client_payout_id: string | null
        created_at: string
        expense_account_id: string | null
        id: string
        kind: string
        made_at: string | null
        manager_approval_id: string | null
        petty_cash_account_id: string | null
        reason: string | null
        reference: string | null
        supplier_id: string | null
        terminal_id: string | null
        trading_date: string
      }, 'amount' | 'branch_id' | 'trading_date', never, [
        Link<'drawer_payouts_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'drawer_payouts_expense_account_id_fkey', ['expense_account_id'], 'accounts', ['id']>,
        Link<'drawer_payouts_petty_cash_account_id_fkey', ['petty_cash_account_id'], 'petty_cash_accounts', ['id']>,
        Link<'drawer_payouts_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'drawer_payouts_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'drawer_payouts_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'drawer_payouts_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      dsar_requests: Table<{
        completed_at: string | null
        created_at: string
        description: string | null
        due_date: string
        id: string
        request_type: string | null
        requester_email: string | null
        requester_name: string | null
        status: string
        tenant_id: string
        updated_at: string
      }, 'tenant_id', never, [
        Link<'dsar_requests_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'dsar_requests_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      email_audit_log: Table<{
        branch_id: string | null
        created_at: string
        error_message: string | null
        id: string
        metadata: Json | null
        provider: string | null
        recipient_email: string | null
        resend_id: string | null
        status: string | null
        subject: string | null
        template_name: string | null
        tenant_id: string | null
      }, never, never, [
        Link<'email_audit_log_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'email_audit_log_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'email_audit_log_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      email_send_log: Table<{
        created_at: string
        error_message: string | null
        id: string
        message_id: string | null
        metadata: Json | null
        recipient_email: string | null
        status: string | null
        template_name: string | null
      }, never, never, []>
      empties_returns: Table<{
        branch_id: string
        created_at: string
        created_by: string | null
        customer_name: string | null
        deposit_item_id: string | null
        id: string
        qty: number | null
        tenant_id: string
        total_amount: number | null
        unit_amount: number | null
        voucher_id: string | null
      }, 'branch_id' | 'tenant_id', never, [
        Link<'empties_returns_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'empties_returns_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'empties_returns_deposit_item_id_fkey', ['deposit_item_id'], 'deposit_items', ['id']>,
        Link<'empties_returns_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'empties_returns_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'empties_returns_voucher_id_fkey', ['voucher_id'], 'refund_vouchers', ['id']>,
      ]>
      error_logs: Table<{
        cause: string | null
        context: Json | null
        created_at: string
        error_message: string | null
        error_type: string
        id: string
        ip_address: string | null
        is_resolved: boolean
        notes: string | null
        occurrences: number
        resolved_at: string | null
        resolved_by: string | null
        severity: string
        stack_trace: string | null
        tenant_id: string | null
        timestamp: string
        user_email: string | null
      }, 'error_type', never, [
        Link<'error_logs_resolved_by_fkey', ['resolved_by'], 'profiles', ['id']>,
        Link<'error_logs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'error_logs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      events: Table<{
        actor_device_id: string | null
        actor_user_id: string | null
        brand_id: string | null
        created_at: string
        entity_id: string | null
        entity_type: string
        event_type: string
        id: string
        payload: Json
        status: string
        store_id: string | null
        tenant_id: string
      }, 'entity_type' | 'event_type' | 'tenant_id', never, [
        Link<'events_actor_user_id_fkey', ['actor_user_id'], 'profiles', ['id']>,
        Link<'events_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'events_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'events_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      exchange_rates: Table<{
        book_id: string
        created_at: string
        from_currency: string
        id: string
        rate: number
        rate_date: string
        source: string
        to_currency: string
      }, 'book_id' | 'from_currency' | 'rate' | 'rate_date' | 'to_currency', never, [
        Link<'exchange_rates_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      expense_claims: Table<{
        account_id: string | null
        amount: number
        book_id: string
        created_at: string
        created_by: string | null
        description: string | null
        expense_date: string
        id: string
        journal_entry_id: string | null
        receipt_url: string | null
        status: string
        supplier_id: string | null
        tax_code: string | null
        vat_amount: number | null
      }, 'amount' | 'book_id', never, [
        Link<'expense_claims_account_id_fkey', ['account_id'], 'accounts', ['id']>,
        Link<'expense_claims_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'expense_claims_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'expense_claims_journal_entry_id_fkey', ['journal_entry_id'], 'journal_entries', ['id']>,
        Link<'expense_claims_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'expense_claims_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
      ]>
      external_order_items: Table<{
        created_at: string
        external_order_id: string
        id: string
        line_total: number | null
        modifiers: Json | null
        name: string | null
        notes: string | null
        quantity: number | null
        sku: string | null
        unit_price: number | null
      }, 'external_order_id', never, [
        Link<'external_order_items_external_order_id_fkey', ['external_order_id'], 'external_orders', ['id']>,
        Link<'external_order_items_external_order_id_fkey', ['external_order_id'], 'patron_app_orders', ['id']>,
      ]>
      external_orders: Table<{
        branch_id: string
        created_at: string
        currency: string | null
        customer_display_name: string | null
        customer_id: string | null
        customer_note: string | null
        fulfilment_type: string | null
        id: string
        order_number: string | null
        patron_id: string | null
        payment_state: string | null
        promised_at: string | null
        received_at: string | null
        sale_handoff_status: string | null
        source: string | null
        state: string
        tillora_sale_id: string | null
        total: number | null
      }, 'branch_id', never, [
        Link<'external_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'external_orders_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'external_orders_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'external_orders_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
        Link<'external_orders_tillora_sale_fk', ['tillora_sale_id'], 'sales', ['id']>,
      ]>
      face_credentials: Table<{
        browser_digest: string | null
        confirmed_at: string | null
        created_at: string
        device_label: string | null
        embedding: Json
        id: string
        last_used_at: string | null
        sample_count: number | null
        user_agent: string | null
        user_id: string
      }, 'embedding' | 'user_id', never, [
        Link<'face_credentials_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      fc_certification_packs: Table<{
        branch_id: string
        created_at: string
        first_entry_seq: number | null
        id: string
        last_entry_seq: number | null
        last_row_hash: string | null
        page_count: number | null
        period_end: string
        period_start: string
        register_type: string
        status: string | null
        tenant_id: string
      }, 'branch_id' | 'period_end' | 'period_start' | 'register_type' | 'tenant_id', never, [
        Link<'fc_certification_packs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fc_certification_packs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fc_certification_packs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      fc_cfr_returns: Table<{
        acknowledged_at: string | null
        acknowledgement_ref: string | null
        branch_id: string
        created_at: string
        entry_count: number | null
        id: string
        is_nil: boolean | null
        period_end: string | null
        period_start: string | null
        return_type: string | null
        submission_method: string | null
        submitted_at: string | null
        submitted_to: string | null
        tenant_id: string
      }, 'branch_id' | 'tenant_id', never, [
        Link<'fc_cfr_returns_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fc_cfr_returns_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fc_cfr_returns_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      fc_dealer_settings: Table<{
        ammo_per_transaction_cap: number | null
        branch_id: string | null
        cfr_return_email: string | null
        cfr_return_mode: string | null
        created_at: string
        dealer_licence_expires_at: string | null
        dealer_licence_issued_at: string | null
        dealer_licence_no: string | null
        dfo_contact: string | null
        dfo_office_name: string | null
        gunsmith_licence_no: string | null
        holds_gunsmith_licence: boolean
        holds_s20_business_licence: boolean
        id: string
        is_accredited_range: boolean
        is_active: boolean
        licensed_premises_address: string | null
        range_accreditation_no: string | null
        retention_years: number | null
        s20_licence_no: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'fc_dealer_settings_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fc_dealer_settings_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fc_dealer_settings_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      fc_register_entries: Table<{
        ammo_calibre: string | null
        ammo_make: string | null
        ammo_quantity: number | null
        branch_id: string
        calibre: string | null
        correction_reason: string | null
        created_at: string
        created_by: string | null
        direction: string | null
        entry_date: string
        entry_seq: number | null
        happened_on: string | null
        id: string
        make: string | null
        model: string | null
        page_no: number | null
        party_full_names: string | null
        party_id_number: string | null
        party_registration_no: string | null
        party_surname: string | null
        prev_hash: string | null
        recorded_by_name: string | null
        register_type: string
        row_hash: string | null
        serial_numbers: string[] | null
        signature_mode: string | null
        source_event_id: string | null
        stock_number: string | null
        supersedes_entry_id: string | null
        tenant_id: string
      }, 'branch_id' | 'entry_date' | 'register_type' | 'tenant_id', never, [
        Link<'fc_register_entries_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fc_register_entries_supersedes_entry_id_fkey', ['supersedes_entry_id'], 'fc_register_entries', ['id']>,
        Link<'fc_register_entries_supersedes_entry_id_fkey', ['supersedes_entry_id'], 'fc_register_list', ['id']>,
        Link<'fc_register_entries_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fc_register_entries_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      fin_customers: Table<{
        address: string | null
        book_id: string | null
        branch_id: string | null
        client_code: string | null
        client_type: string | null
        created_at: string
        credit_limit: number | null
        credit_status: string | null
        customer_id: string
        display_name: string | null
        email: string | null
        first_name: string | null
        hold_reason: string | null
        id: string
        is_active: boolean
        is_on_hold: boolean
        last_name: string | null
        name: string
        notes: string | null
        payment_terms_days: number | null
        phone: string | null
        price_level_id: string | null
        registration_number: string | null
        tenant_id: string
        vat_number: string | null
      }, 'customer_id' | 'name' | 'tenant_id', never, [
        Link<'fin_customers_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'fin_customers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fin_customers_price_level_id_fkey', ['price_level_id'], 'price_levels', ['id']>,
        Link<'fin_customers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fin_customers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      fin_suppliers: Table<{
        account_number: string | null
        address: string | null
        address_line2: string | null
        book_id: string | null
        city: string | null
        contact_info: string | null
        contact_person: string | null
        country: string | null
        created_at: string
        email: string | null
        first_name: string | null
        id: string
        is_active: boolean
        last_name: string | null
        name: string
        notes: string | null
        payment_terms: string | null
        phone: string | null
        postal_code: string | null
        state: string | null
        tenant_id: string | null
        vat_number: string | null
        website: string | null
      }, 'name', never, [
        Link<'fin_suppliers_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'fin_suppliers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fin_suppliers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      finance_classes: Table<{
        book_id: string
        code: string
        created_at: string
        id: string
        name: string
      }, 'book_id' | 'code' | 'name', never, [
        Link<'finance_classes_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      finance_projects: Table<{
        book_id: string
        budget_amount: number | null
        code: string
        created_at: string
        id: string
        name: string
        status: string
      }, 'book_id' | 'code' | 'name', never, [
        Link<'finance_projects_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      fiscal_periods: Table<{
        book_id: string
        created_at: string
        end_date: string
        id: string
        is_closed: boolean
        name: string
        start_date: string
      }, 'book_id' | 'end_date' | 'name' | 'start_date', never, [
        Link<'fiscal_periods_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      fixed_assets: Table<{
        accumulated_depreciation: number
        asset_code: string | null
        book_id: string
        created_at: string
        depreciation_method: string
        description: string | null
        disposed_amount: number | null
        disposed_date: string | null
        id: string
        is_disposed: boolean
        name: string
        purchase_cost: number
        purchase_date: string | null
        residual_value: number
        useful_life_months: number
      }, 'book_id' | 'name', never, [
        Link<'fixed_assets_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      floor_fixtures: Table<{
        branch_id: string
        created_at: string
        fixture_type: string
        floor_plan_id: string | null
        height: number
        id: string
        pos_x: number
        pos_y: number
        rotation: number
        width: number
      }, 'branch_id' | 'fixture_type', never, [
        Link<'floor_fixtures_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'floor_fixtures_floor_plan_id_fkey', ['floor_plan_id'], 'floor_plans', ['id']>,
      ]>
      floor_plans: Table<{
        branch_id: string
        created_at: string
        floor_level: number
        id: string
        name: string
      }, 'branch_id' | 'name', never, [
        Link<'floor_plans_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      floor_sections: Table<{
        branch_id: string
        color: string | null
        created_at: string
        floor_plan_id: string | null
        id: string
        name: string
      }, 'branch_id' | 'name', never, [
        Link<'floor_sections_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'floor_sections_floor_plan_id_fkey', ['floor_plan_id'], 'floor_plans', ['id']>,
      ]>
      franchisees: Table<{
        address: string | null
        contact_email: string | null
        contact_phone: string | null
        created_at: string
        customer_id: string
        id: string
        is_active: boolean
        name: string
      }, 'customer_id' | 'name', never, [
        Link<'franchisees_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'franchisees_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      grv_headers: Table<{
        branch_id: string | null
        created_at: string
        freight_amount: number | null
        grv_number: string | null
        id: string
        notes: string | null
        purchase_invoice_id: string | null
        purchase_order_id: string | null
        received_by: string | null
        received_date: string | null
        status: string
        supplier_id: string | null
        supplier_invoice_number: string | null
        tenant_id: string
        updated_at: string
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'tenant_id', never, [
        Link<'grv_headers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'grv_headers_purchase_invoice_id_fkey', ['purchase_invoice_id'], 'purchase_invoices', ['id']>,
        Link<'grv_headers_purchase_order_id_fkey', ['purchase_order_id'], 'purchase_orders', ['id']>,
        Link<'grv_headers_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'grv_headers_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'grv_headers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'grv_headers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'grv_headers_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      grv_line_units: Table<{
        created_at: string
        grv_line_id: string
        id: string
        tenant_id: string
        unit_id: string
      }, 'grv_line_id' | 'tenant_id' | 'unit_id', never, [
        Link<'grv_line_units_grv_line_id_fkey', ['grv_line_id'], 'grv_lines', ['id']>,
        Link<'grv_line_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'grv_line_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'grv_line_units_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'grv_line_units_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      grv_lines: Table<{
        backorder_qty: number | null
        batch_id: string | null
        created_at: string
        discount_percent: number | null
        expiry_date: string | null
        free_qty: number | null
        grv_id: string
        id: string
        notes: string | null
        other_disc: number | null
        pack_quantity: number | null
        product_id: string | null
        product_name: string | null
        quantity_ordered: number | null
        quantity_received: number | null
        rebate_disc: number | null
        sort_order: number | null
        tax_code: string | null
        trade_disc: number | null
        unit_cost: number | null
        vat_rate: number | null
      }, 'grv_id', never, [
        Link<'grv_lines_batch_id_fkey', ['batch_id'], 'stock_batch_list', ['id']>,
        Link<'grv_lines_batch_id_fkey', ['batch_id'], 'stock_batches', ['id']>,
        Link<'grv_lines_grv_id_fkey', ['grv_id'], 'goods_receipts', ['id']>,
        Link<'grv_lines_grv_id_fkey', ['grv_id'], 'goods_received_vouchers', ['id']>,
        Link<'grv_lines_grv_id_fkey', ['grv_id'], 'grv_headers', ['id']>,
        Link<'grv_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      hdc_sessions: Table<{
        activated_at: string
        activated_by: string | null
        activated_by_name: string | null
        branch_id: string
        client_session_id: string | null
        created_at: string
        effective_trading_date: string
        end_reason: string | null
        ended_at: string | null
        expires_at: string | null
        id: string
        reason: string | null
        sales_count: number
        sales_total: number
        tenant_id: string | null
        terminal_id: string | null
      }, 'branch_id' | 'effective_trading_date', never, [
        Link<'hdc_sessions_activated_by_fkey', ['activated_by'], 'profiles', ['id']>,
        Link<'hdc_sessions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hdc_sessions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hdc_sessions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'hdc_sessions_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'hdc_sessions_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      health_scores: Table<{
        calculated_at: string
        cashup_compliance: number | null
        created_at: string
        gp_consistency: number | null
        id: string
        overall_score: number | null
        pricing_compliance: number | null
        recipe_compliance: number | null
        refund_void_risk: number | null
        risk_band: string | null
        sales_completeness: number | null
        score_date: string | null
        stock_variance: number | null
        store_id: string
        sync_integrity: number | null
        tenant_id: string
        top_issues: Json | null
        wastage_control: number | null
      }, 'store_id' | 'tenant_id', 'score_date', [
        Link<'health_scores_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'health_scores_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'health_scores_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      held_orders: Table<{
        branch_id: string
        cart_data: Json | null
        created_at: string
        customer_name: string | null
        held_at: string
        held_by: string | null
        id: string
        order_type: string | null
        recalled_at: string | null
        sale_id: string | null
        source: string | null
        status: string
        table_id: string | null
        terminal_id: string | null
        voucher_code: string | null
        voucher_expires_at: string | null
      }, 'branch_id', never, [
        Link<'held_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'held_orders_held_by_fkey', ['held_by'], 'profiles', ['id']>,
        Link<'held_orders_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
        Link<'held_orders_table_id_fkey', ['table_id'], 'pos_tables', ['id']>,
        Link<'held_orders_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'held_orders_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      hr_banking_details: Table<{
        account_holder: string | null
        account_number: string | null
        account_number_masked: string | null
        account_type: string | null
        bank_name: string | null
        branch_code: string | null
        created_at: string
        effective_to: string | null
        employee_id: string
        id: string
        is_primary: boolean
        tenant_id: string
      }, 'employee_id' | 'tenant_id', 'account_number_masked', [
        Link<'hr_banking_details_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_banking_details_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_banking_details_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_cost_centres: Table<{
        branch_id: string | null
        code: string
        created_at: string
        gl_account_code: string | null
        id: string
        is_active: boolean
        name: string
        tenant_id: string
      }, 'code' | 'name' | 'tenant_id', never, [
        Link<'hr_cost_centres_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_cost_centres_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_cost_centres_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_deduction_types: Table<{
        code: string
        created_at: string
        id: string
        is_active: boolean
        is_employer_contribution: boolean
        is_statutory: boolean
        is_system: boolean
        label: string
        reduces_taxable: boolean
        sars_source_code: number | null
        tenant_id: string
      }, 'code' | 'label' | 'tenant_id', never, [
        Link<'hr_deduction_types_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_deduction_types_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_departments: Table<{
        branch_id: string | null
        code: string | null
        created_at: string
        id: string
        is_active: boolean
        name: string
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'hr_departments_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_departments_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_departments_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_earning_types: Table<{
        code: string
        created_at: string
        id: string
        is_active: boolean
        is_system: boolean
        is_taxable: boolean
        label: string
        sars_source_code: number | null
        tenant_id: string
      }, 'code' | 'label' | 'tenant_id', never, [
        Link<'hr_earning_types_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_earning_types_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_emergency_contacts: Table<{
        created_at: string
        email: string | null
        employee_id: string
        id: string
        name: string
        phone: string | null
        relationship: string | null
      }, 'employee_id' | 'name', never, [
        Link<'hr_emergency_contacts_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
      ]>
      hr_employees: Table<{
        address_line1: string | null
        address_line2: string | null
        annual_leave_balance: number | null
        basic_salary: number | null
        branch_id: string | null
        citizenship: string | null
        city: string | null
        cost_centre_id: string | null
        created_at: string
        date_engaged: string | null
        date_of_birth: string | null
        date_terminated: string | null
        department_id: string | null
        directive_percent: number | null
        email: string | null
        employee_number: string
        employment_status: string
        employment_type: string | null
        eti_first_employed_date: string | null
        first_name: string
        gender: string | null
        hourly_rate: number | null
        id: string
        id_number: string | null
        is_active: boolean | null
        is_disabled: boolean
        is_foreign_national: boolean
        last_name: string
        medical_members: number
        middle_names: string | null
        notes: string | null
        occupational_level: string | null
        passport_number: string | null
        pay_frequency: string | null
        pay_method: string | null
        phone_home: string | null
        phone_mobile: string | null
        position_id: string | null
        postal_code: string | null
        preferred_name: string | null
        province: string | null
        race: string | null
        reports_to_employee_id: string | null
        sdl_status: string | null
        start_date: string | null
        status: string | null
        tax_number: string | null
        tax_status: string | null
        tenant_id: string
        termination_reason: string | null
        time_source: string | null
        title: string | null
        uif_status: string | null
        user_id: string | null
        works_sundays: boolean
      }, 'employee_number' | 'first_name' | 'last_name' | 'tenant_id', 'is_active' | 'start_date' | 'status', [
        Link<'hr_employees_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_employees_cost_centre_id_fkey', ['cost_centre_id'], 'hr_cost_centres', ['id']>,
        Link<'hr_employees_department_id_fkey', ['department_id'], 'hr_departments', ['id']>,
        Link<'hr_employees_position_id_fkey', ['position_id'], 'hr_positions', ['id']>,
        Link<'hr_employees_reports_to_employee_id_fkey', ['reports_to_employee_id'], 'hr_employees', ['id']>,
        Link<'hr_employees_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_employees_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'hr_employees_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      hr_employment_contracts: Table<{
        basic_salary: number | null
        contract_type: string | null
        created_at: string
        department_name: string | null
        employee_id: string
        hourly_rate: number | null
        id: string
        pay_frequency: string | null
        position_title: string | null
        reason_for_change: string | null
        start_date: string | null
        tenant_id: string
      }, 'employee_id' | 'tenant_id', never, [
        Link<'hr_employment_contracts_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_employment_contracts_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_employment_contracts_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_eti_calculations: Table<{
        branch_id: string | null
        created_at: string
        employee_id: string
        eti_amount: number
        id: string
        monthly_remuneration: number
        period_end: string
        period_start: string
        qualifies: boolean
        reason_code: string | null
        tenant_id: string
        year_of_employment: number | null
      }, 'employee_id' | 'period_end' | 'period_start' | 'tenant_id', never, [
        Link<'hr_eti_calculations_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_eti_calculations_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_eti_calculations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_eti_calculations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_leave_balances: Table<{
        accrued_days: number
        accrued_months: number
        adjusted_days: number
        balance_days: number | null
        created_at: string
        cycle_end_date: string
        cycle_start_date: string
        employee_id: string
        id: string
        leave_type_id: string
        opening_balance_days: number
        taken_days: number
        tenant_id: string
      }, 'cycle_end_date' | 'cycle_start_date' | 'employee_id' | 'leave_type_id' | 'tenant_id', 'balance_days', [
        Link<'hr_leave_balances_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_leave_balances_leave_type_id_fkey', ['leave_type_id'], 'hr_leave_types', ['id']>,
        Link<'hr_leave_balances_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_leave_balances_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_leave_requests: Table<{
        branch_id: string | null
        cancellation_reason: string | null
        created_at: string
        employee_id: string
        end_date: string
        id: string
        is_paid: boolean | null
        leave_type_id: string | null
        reason: string | null
        review_notes: string | null
        reviewed_at: string | null
        reviewed_by: string | null
        start_date: string
        status: string
        submitted_at: string
        submitted_by: string | null
        tenant_id: string
        total_days: number
      }, 'employee_id' | 'end_date' | 'start_date' | 'tenant_id', never, [
        Link<'hr_leave_requests_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_leave_requests_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_leave_requests_leave_type_id_fkey', ['leave_type_id'], 'hr_leave_types', ['id']>,
        Link<'hr_leave_requests_reviewed_by_fkey', ['reviewed_by'], 'profiles', ['id']>,
        Link<'hr_leave_requests_submitted_by_fkey', ['submitted_by'], 'profiles', ['id']>,
        Link<'hr_leave_requests_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_leave_requests_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_leave_types: Table<{
        accrual_method: string
        accrual_rate_days: number | null
        allow_negative: boolean
        applies_to_probation: boolean
        category: string
        code: string
        created_at: string
        cycle_entitlement_days: number | null
        cycle_months: number | null
        id: string
        is_active: boolean
        is_paid: boolean
        max_balance_days: number | null
        name: string
        notes: string | null
        requires_approval: boolean
        requires_attachment_after_days: number | null
        tenant_id: string
      }, 'code' | 'name' | 'tenant_id', never, [
        Link<'hr_leave_types_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_leave_types_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_pay_frequencies: Table<{
        code: string
        created_at: string
        id: string
        is_active: boolean
        label: string
        periods_per_year: number
        tenant_id: string
      }, 'code' | 'label' | 'periods_per_year' | 'tenant_id', never, [
        Link<'hr_pay_frequencies_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_pay_frequencies_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_pay_periods: Table<{
        created_at: string
        frequency_id: string
        id: string
        pay_date: string | null
        period_end: string
        period_start: string
        tax_year: number | null
        tenant_id: string
      }, 'frequency_id' | 'period_end' | 'period_start' | 'tenant_id', never, [
        Link<'hr_pay_periods_frequency_id_fkey', ['frequency_id'], 'hr_pay_frequencies', ['id']>,
        Link<'hr_pay_periods_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_pay_periods_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_pay_runs: Table<{
        bank_file_at: string | null
        bank_file_by: string | null
        branch_id: string | null
        created_at: string
        description: string | null
        gl_journal_id: string | null
        id: string
        period_id: string | null
        remarks: Json
        run_number: string
        status: string
        tenant_id: string
        total_gross: number | null
        total_net: number | null
        total_paye: number | null
        total_uif_ee: number | null
      }, 'run_number' | 'tenant_id', never, [
        Link<'hr_pay_runs_bank_file_by_fkey', ['bank_file_by'], 'profiles', ['id']>,
        Link<'hr_pay_runs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'hr_pay_runs_gl_journal_id_fkey', ['gl_journal_id'], 'journal_entries', ['id']>,
        Link<'hr_pay_runs_period_id_fkey', ['period_id'], 'hr_pay_periods', ['id']>,
        Link<'hr_pay_runs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_pay_runs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_payslip_lines: Table<{
        amount: number
        created_at: string
        id: string
        label: string
        line_kind: string
        payslip_id: string
        sars_source_code: number | null
        sort_order: number
      }, 'label' | 'line_kind' | 'payslip_id', never, [
        Link<'hr_payslip_lines_payslip_id_fkey', ['payslip_id'], 'hr_payslips', ['id']>,
      ]>
      hr_payslips: Table<{
        annual_earnings: number
        bank_file_at: string | null
        created_at: string
        employee_id: string
        gross_earnings: number
        hours: number | null
        id: string
        net_pay: number
        other_deductions: number
        paid_leave: number
        pay_date: string | null
        pay_method: string | null
        pay_run_id: string
        paye: number
        payslip_number: string | null
        period_end: string | null
        period_start: string | null
        periods_per_year: number | null
        sdl: number
        status: string
        tax_year: number | null
        taxable_earnings: number
        tenant_id: string
        uif_employee: number
        uif_employer: number
        unpaid_leave: number
        ytd_gross: number
        ytd_paye: number
        ytd_uif: number
      }, 'employee_id' | 'pay_run_id' | 'tenant_id', never, [
        Link<'hr_payslips_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_payslips_pay_run_id_fkey', ['pay_run_id'], 'hr_pay_runs', ['id']>,
        Link<'hr_payslips_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_payslips_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_positions: Table<{
        created_at: string
        id: string
        is_active: boolean
        max_salary: number | null
        min_salary: number | null
        occupational_level: string | null
        tenant_id: string
        title: string
      }, 'tenant_id' | 'title', never, [
        Link<'hr_positions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_positions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_public_holidays: Table<{
        country: string
        created_at: string
        holiday_date: string
        id: string
        is_paid: boolean
        name: string
        tenant_id: string | null
      }, 'holiday_date' | 'name', never, [
        Link<'hr_public_holidays_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_public_holidays_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_recurring_items: Table<{
        amount: number
        created_at: string
        deduction_type_id: string | null
        earning_type_id: string | null
        employee_id: string
        end_date: string | null
        id: string
        start_date: string | null
        tenant_id: string
      }, 'employee_id' | 'tenant_id', never, [
        Link<'hr_recurring_items_deduction_type_id_fkey', ['deduction_type_id'], 'hr_deduction_types', ['id']>,
        Link<'hr_recurring_items_earning_type_id_fkey', ['earning_type_id'], 'hr_earning_types', ['id']>,
        Link<'hr_recurring_items_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_recurring_items_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_recurring_items_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_statutory_filings: Table<{
        created_at: string
        eti_total: number
        filing_type: string
        id: string
        paye_total: number
        payload: Json | null
        period_end: string
        period_start: string
        sdl_total: number
        status: string
        tax_year: number | null
        tenant_id: string
        total_payable: number
        uif_employee_total: number
        uif_employer_total: number
      }, 'filing_type' | 'period_end' | 'period_start' | 'tenant_id', never, [
        Link<'hr_statutory_filings_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_statutory_filings_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      hr_tax_years: Table<{
        limits: number[]
        medical_credit_first_two: number
        medical_credit_others: number
        pension_limit: number
        pension_percent: number
        rates: number[]
        rebate: number
        rebate_from_65: number
        rebate_from_75: number
        sdl_percent: number
        tax_year: number
        uif_monthly_limit: number
        uif_percent: number
      }, 'limits' | 'medical_credit_first_two' | 'medical_credit_others' | 'pension_limit' | 'pension_percent' | 'rates' | 'rebate' | 'rebate_from_65' | 'rebate_from_75' | 'tax_year' | 'uif_monthly_limit', never, []>
      hr_timesheets: Table<{
        created_at: string
        employee_id: string
        id: string
        overtime_hours: number
        payslip_id: string | null
        public_holiday_hours: number
        reviewed_by: string | null
        scheduled_hours: number | null
        source: string
        status: string
        sunday_hours: number
        tenant_id: string
        work_date: string
        worked_hours: number
      }, 'employee_id' | 'tenant_id' | 'work_date', never, [
        Link<'hr_timesheets_employee_id_fkey', ['employee_id'], 'hr_employees', ['id']>,
        Link<'hr_timesheets_payslip_id_fkey', ['payslip_id'], 'hr_payslips', ['id']>,
        Link<'hr_timesheets_reviewed_by_fkey', ['reviewed_by'], 'profiles', ['id']>,
        Link<'hr_timesheets_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'hr_timesheets_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      integration_connections: Table<{
        created_at: string
        id: string
        is_active: boolean
        paired_at: string | null
        partner_system: string
        status: string | null
      }, 'partner_system', never, []>
      integration_entity_links: Table<{
        created_at: string
        entity_type: string | null
        id: string
        shared_id: string | null
        source_system: string | null
        tillora_id: string | null
        tqonline_id: string | null
      }, never, never, []>
      integration_events: Table<{
        attempts: number
        created_at: string
        direction: string | null
        error_message: string | null
        event_type: string | null
        id: string
        next_try_at: string | null
        partner_event_id: string | null
        payload: Json | null
        response: Json | null
        source_system: string | null
        status: string
        target_system: string | null
        tenant_id: string | null
      }, never, never, [
        Link<'integration_events_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'integration_events_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      integration_failures: Table<{
        created_at: string
        error_message: string | null
        event_id: string | null
        failure_type: string | null
        id: string
        max_retries: number | null
        retry_count: number | null
        severity: string | null
        status: string
        system: string | null
      }, never, never, [
        Link<'integration_failures_event_id_fkey', ['event_id'], 'integration_events', ['id']>,
      ]>
      journal_entries: Table<{
        balances_applied: boolean
        book_id: string
        branch_id: string | null
        created_at: string
        created_by: string | null
        description: string | null
        entry_date: string
        entry_number: string | null
        id: string
        is_posted: boolean
        reference: string | null
        reverses_id: string | null
        source_id: string | null
        source_module: string | null
        source_type: string | null
      }, 'book_id', never, [
        Link<'journal_entries_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'journal_entries_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'journal_entries_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'journal_entries_reverses_id_fkey', ['reverses_id'], 'journal_entries', ['id'], true>,
      ]>
      journal_lines: Table<{
        account_id: string
        bank_transaction_id: string | null
        class_id: string | null
        created_at: string
        credit: number
        debit: number
        description: string | null
        id: string
        journal_entry_id: string
        project_id: string | null
        tax_code: string | null
      }, 'account_id' | 'journal_entry_id', never, [
        Link<'journal_lines_account_id_fkey', ['account_id'], 'accounts', ['id']>,
        Link<'journal_lines_bank_transaction_id_fkey', ['bank_transaction_id'], 'bank_transactions', ['id']>,
        Link<'journal_lines_class_id_fkey', ['class_id'], 'finance_classes', ['id']>,
        Link<'journal_lines_journal_entry_id_fkey', ['journal_entry_id'], 'journal_entries', ['id']>,
        Link<'journal_lines_project_id_fkey', ['project_id'], 'finance_projects', ['id']>,
      ]>
      kitchen_events: Table<{
        branch_id: string
        created_at: string
        id: string
      }, 'branch_id', never, [
        Link<'kitchen_events_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      kitchen_stations: Table<{
        branch_id: string
        created_at: string
        display_order: number
        id: string
        is_active: boolean
        kds_access_token: string | null
        kds_token_created_at: string | null
        kds_token_expires_at: string | null
        kds_token_hash: string | null
        name: string
        station_type: string
        workflow_order: number | null
      }, 'branch_id' | 'name', never, [
        Link<'kitchen_stations_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      late_sales_reconciliation_queue: Table<{
        amount: number
        branch_id: string
        client_sale_id: string | null
        created_at: string
        id: string
        notes: string | null
        original_trading_date: string
        payment_method: string | null
        reason: string | null
        resolved_at: string | null
        resolved_by: string | null
        sale_id: string | null
        status: string
        tenant_id: string | null
        terminal_id: string | null
        terminal_label: string | null
      }, 'branch_id' | 'original_trading_date', never, [
        Link<'late_sales_reconciliation_queue_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'late_sales_reconciliation_queue_resolved_by_fkey', ['resolved_by'], 'profiles', ['id']>,
        Link<'late_sales_reconciliation_queue_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
        Link<'late_sales_reconciliation_queue_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'late_sales_reconciliation_queue_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'late_sales_reconciliation_queue_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'late_sales_reconciliation_queue_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      legal_acceptances: Table<{
        accepted_at: string
        document_hash: string | null
        document_type: string
        document_version: string | null
        id: string
        ip_address: string | null
        user_agent: string | null
        user_id: string | null
        withdrawn_at: string | null
        withdrawn_reason: string | null
      }, 'document_type', never, [
        Link<'legal_acceptances_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      login_attempts: Table<{
        created_at: string
        email: string | null
        failure_reason: string | null
        id: string
        ip_address: string | null
        success: boolean
      }, 'success', never, []>
      loyalty_campaigns: Table<{
        campaign_type: string
        created_at: string
        created_by: string | null
        description: string | null
        end_date: string | null
        id: string
        is_active: boolean
        name: string
        start_date: string | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'loyalty_campaigns_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'loyalty_campaigns_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'loyalty_campaigns_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      loyalty_settings: Table<{
        birthday_bonus_points: number
        bronze_threshold: number
        bucket_tiers: Json
        created_at: string
        customer_id: string
        gold_threshold: number
        id: string
        is_enabled: boolean
        item_points_earn: number
        item_points_redeem: number
        loyalty_scope: string
        min_points_to_redeem: number
        platinum_threshold: number
        points_expiry_days: number | null
        points_per_dollar: number
        program_type: string
        redemption_rate: number
        silver_threshold: number
        stamp_reward_type: string
        stamp_reward_value: number
        stamp_target_count: number
        welcome_points: number
      }, 'customer_id', never, [
        Link<'loyalty_settings_customer_id_fkey', ['customer_id'], 'clients', ['id'], true>,
        Link<'loyalty_settings_customer_id_fkey', ['customer_id'], 'customers', ['id'], true>,
      ]>
      loyalty_stamp_cards: Table<{
        created_at: string
        customer_id: string
        id: string
        is_redeemed: boolean
        patron_id: string
        redeemed_at: string | null
        redeemed_sale_id: string | null
        stamps_collected: number
        stamps_required: number | null
      }, 'customer_id' | 'patron_id', never, [
        Link<'loyalty_stamp_cards_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'loyalty_stamp_cards_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'loyalty_stamp_cards_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
        Link<'loyalty_stamp_cards_redeemed_sale_id_fkey', ['redeemed_sale_id'], 'sales', ['id']>,
      ]>
      loyalty_transactions: Table<{
        created_at: string
        created_by: string | null
        description: string | null
        id: string
        patron_id: string
        points_balance_after: number | null
        points_change: number
        sale_id: string | null
        stamps_change: number
        transaction_type: string
      }, 'patron_id' | 'points_change' | 'transaction_type', never, [
        Link<'loyalty_transactions_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'loyalty_transactions_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
        Link<'loyalty_transactions_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
      ]>
      marketing_email_templates: Table<{
        body_html: string
        category: string
        created_at: string
        id: string
        is_active: boolean
        name: string
        subject: string
        trial_day: number | null
      }, 'body_html' | 'name' | 'subject', never, []>
      meal_types: Table<{
        created_at: string
        id: string
        is_active: boolean
        is_main_meal: boolean
        name: string
        reverse_ratio: boolean
        sort_order: number | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'meal_types_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'meal_types_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      menu_publish_jobs: Table<{
        created_at: string
        description: string | null
        id: string
        menu_name: string
        publish_scope: string | null
        published_at: string | null
        scheduled_at: string | null
        status: string | null
        tenant_id: string
      }, 'menu_name' | 'tenant_id', never, [
        Link<'menu_publish_jobs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'menu_publish_jobs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      menu_publish_targets: Table<{
        applied_at: string | null
        created_at: string
        id: string
        job_id: string
        status: string | null
        store_id: string
      }, 'job_id' | 'store_id', never, [
        Link<'menu_publish_targets_job_id_fkey', ['job_id'], 'menu_publish_jobs', ['id']>,
        Link<'menu_publish_targets_store_id_fkey', ['store_id'], 'branches', ['id']>,
      ]>
      modifier_groups: Table<{
        created_at: string
        display_order: number | null
        id: string
        is_active: boolean
        is_required: boolean
        max_select: number | null
        min_select: number | null
        name: string
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'modifier_groups_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'modifier_groups_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      modifier_items: Table<{
        ask_quantity: boolean
        created_at: string
        default_quantity: number | null
        display_order: number | null
        group_id: string
        id: string
        is_active: boolean
        is_default: boolean
        name: string
        price_adjustment: number | null
        quantity_max: number | null
        quantity_min: number | null
        quantity_prompt: string | null
        stock_item_id: string | null
        stock_qty_per_unit: number | null
      }, 'group_id' | 'name', never, [
        Link<'modifier_items_group_id_fkey', ['group_id'], 'modifier_groups', ['id']>,
        Link<'modifier_items_stock_item_id_fkey', ['stock_item_id'], 'products', ['id']>,
      ]>
      module_visibility_settings: Table<{
        branch_id: string | null
        created_at: string
        id: string
        module_key: string
        required_permission: string | null
        scope: string
        tenant_id: string
        visible: boolean
      }, 'module_key' | 'scope' | 'tenant_id', never, [
        Link<'module_visibility_settings_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'module_visibility_settings_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'module_visibility_settings_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      notifications: Table<{
        action_url: string | null
        body: string | null
        broadcast_id: string | null
        created_at: string
        id: string
        read_at: string | null
        tenant_id: string | null
        title: string
        type: string | null
        user_id: string
      }, 'title' | 'user_id', never, [
        Link<'notifications_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'notifications_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'notifications_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      offline_pos_review_runs: Table<{
        branch_id: string | null
        catalog_reload_result: string
        checklist_state: Json | null
        created_at: string
        failure_state_notes: string | null
        id: string
        idempotency_result: string
        kds_result: string
        queued_sale_sync_result: string
        recall_result: string
        reviewed_at: string | null
        reviewed_by: string | null
        sign_off_status: string
        tenant_id: string | null
        terminal_identifier: string
      }, 'terminal_identifier', never, [
        Link<'offline_pos_review_runs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'offline_pos_review_runs_reviewed_by_fkey', ['reviewed_by'], 'profiles', ['id']>,
        Link<'offline_pos_review_runs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'offline_pos_review_runs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      onboarding_completion_audit: Table<{
        action: string
        completed_steps: number | null
        created_at: string
        id: string
        remaining_steps: string[] | null
        source: string | null
        tenant_id: string | null
        total_steps: number | null
        user_agent: string | null
        user_email: string | null
        user_full_name: string | null
        user_id: string | null
      }, 'action', never, [
        Link<'onboarding_completion_audit_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'onboarding_completion_audit_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'onboarding_completion_audit_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      order_discounts: Table<{
        applied_by: string | null
        created_at: string
        discount_type: string | null
        discount_value: number
        id: string
        reason: string | null
        sale_id: string
      }, 'sale_id', never, [
        Link<'order_discounts_applied_by_fkey', ['applied_by'], 'profiles', ['id']>,
        Link<'order_discounts_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
      ]>
      order_items: Table<{
        created_at: string
        id: string
        is_sandbox: boolean
        is_taken_off: boolean
        kitchen_station_id: string | null
        notes: string | null
        order_line: string | null
        prepared_at: string | null
        prepared_by: string | null
        product_id: string | null
        quantity: number
        sale_id: string
        status: string
        subtotal: number
        unit_price: number
      }, 'sale_id', never, [
        Link<'order_items_kitchen_station_id_fkey', ['kitchen_station_id'], 'kitchen_stations', ['id']>,
        Link<'order_items_prepared_by_fkey', ['prepared_by'], 'profiles', ['id']>,
        Link<'order_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'order_items_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
      ]>
      order_versions: Table<{
        branch_id: string
        updated_at: string
        version: number
      }, 'branch_id', never, [
        Link<'order_versions_branch_id_fkey', ['branch_id'], 'branches', ['id'], true>,
      ]>
      party_identifiers: Table<{
        created_at: string
        document_label: string | null
        expires_at: string | null
        id: string
        identifier_type: string
        identifier_value: string
        is_verified: boolean
        issued_at: string | null
        issuing_authority: string | null
        notes: string | null
        party_id: string
        party_type: string
        print_on_documents: boolean
        print_order: number | null
        tenant_id: string
      }, 'identifier_type' | 'identifier_value' | 'party_id' | 'party_type' | 'tenant_id', never, [
        Link<'party_identifiers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'party_identifiers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      patron_account_transactions: Table<{
        account_id: string
        amount: number
        balance_after: number | null
        branch_id: string | null
        created_at: string
        created_by: string | null
        description: string | null
        id: string
        payment_method: string | null
        reference: string | null
        transaction_type: string
      }, 'account_id' | 'amount' | 'transaction_type', never, [
        Link<'patron_account_transactions_account_id_fkey', ['account_id'], 'house_accounts', ['id']>,
        Link<'patron_account_transactions_account_id_fkey', ['account_id'], 'patron_accounts', ['id']>,
        Link<'patron_account_transactions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'patron_account_transactions_created_by_fkey', ['created_by'], 'profiles', ['id']>,
      ]>
      patron_accounts: Table<{
        account_number: string | null
        balance: number
        closed_at: string | null
        created_at: string
        credit_limit: number
        customer_id: string
        id: string
        patron_id: string
        payment_terms_days: number
        status: string
      }, 'customer_id' | 'patron_id', never, [
        Link<'patron_accounts_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_accounts_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_accounts_patron_id_fkey', ['patron_id'], 'patrons', ['id'], true>,
      ]>
      patron_app_profiles: Table<{
        created_at: string
        customer_id: string
        email: string | null
        full_name: string | null
        id: string
        member_code: string | null
        patron_id: string | null
        phone: string | null
        status: string
      }, 'customer_id', never, [
        Link<'patron_app_profiles_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_app_profiles_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_app_profiles_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
      ]>
      patron_deletion_requests: Table<{
        completed_at: string | null
        customer_id: string
        estimated_completion_at: string
        id: string
        member_code: string | null
        patron_id: string
        requested_at: string
        status: string
      }, 'customer_id' | 'patron_id', never, [
        Link<'patron_deletion_requests_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_deletion_requests_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_deletion_requests_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
      ]>
      patron_support_ticket_events: Table<{
        actor_user_id: string | null
        created_at: string
        event_type: string
        from_status: string | null
        id: string
        note: string | null
        ticket_id: string
        to_status: string | null
      }, 'event_type' | 'ticket_id', never, [
        Link<'patron_support_ticket_events_actor_user_id_fkey', ['actor_user_id'], 'profiles', ['id']>,
        Link<'patron_support_ticket_events_ticket_id_fkey', ['ticket_id'], 'patron_support_tickets', ['id']>,
      ]>
      patron_support_tickets: Table<{
        app_version: string | null
        category: string | null
        closed_at: string | null
        context_type: string | null
        created_at: string
        customer_id: string
        id: string
        member_code: string | null
        message: string | null
        provider_status_code: string | null
        resolved_at: string | null
        status: string
        subject: string | null
        ticket_number: string | null
        topup_id: string | null
        updated_at: string
      }, 'customer_id', never, [
        Link<'patron_support_tickets_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_support_tickets_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_support_tickets_topup_id_fkey', ['topup_id'], 'patron_wallet_topups', ['id']>,
      ]>
      patron_wallet_topups: Table<{
        amount_cents: number
        created_at: string
        currency: string
        customer_id: string
        id: string
        ledger_transaction_id: string | null
        merchant_reference: string | null
        provider_mode: string | null
        provider_reference: string | null
        status: string
        updated_at: string
      }, 'amount_cents' | 'customer_id', never, [
        Link<'patron_wallet_topups_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_wallet_topups_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_wallet_topups_ledger_transaction_id_fkey', ['ledger_transaction_id'], 'patron_wallet_transactions', ['id']>,
      ]>
      patron_wallet_transactions: Table<{
        amount: number
        created_at: string
        created_by: string | null
        id: string
        idempotency_key: string | null
        metadata: Json | null
        reason: string | null
        status: string
        transaction_type: string
        wallet_id: string
      }, 'amount' | 'transaction_type' | 'wallet_id', never, [
        Link<'patron_wallet_transactions_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'patron_wallet_transactions_wallet_id_fkey', ['wallet_id'], 'patron_wallets', ['id']>,
      ]>
      patron_wallets: Table<{
        created_at: string
        currency: string
        customer_id: string
        id: string
        patron_id: string
        status: string
      }, 'customer_id' | 'patron_id', never, [
        Link<'patron_wallets_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_wallets_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_wallets_patron_id_fkey', ['patron_id'], 'patron_app_profiles', ['id']>,
      ]>
      patrons: Table<{
        branch_id: string | null
        created_at: string
        cumulative_spend: number
        customer_id: string
        date_of_birth: string | null
        email: string | null
        id: string
        import_batch_id: string | null
        is_active: boolean
        last_visit: string | null
        legacy_id: string | null
        legacy_lifetime_spend: number
        legacy_source: string | null
        legacy_visit_count: number
        lifetime_points: number
        loyalty_points: number
        name: string | null
        phone_number: string
        price_level_id: string | null
        tier: string | null
      }, 'customer_id' | 'phone_number', never, [
        Link<'patrons_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'patrons_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patrons_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patrons_import_batch_id_fkey', ['import_batch_id'], 'csv_import_batches', ['id']>,
        Link<'patrons_price_level_id_fkey', ['price_level_id'], 'price_levels', ['id']>,
      ]>
      payment_allocations: Table<{
        amount: number
        created_at: string
        id: string
        invoice_id: string
        payment_id: string
        tenant_id: string
      }, 'amount' | 'invoice_id' | 'payment_id' | 'tenant_id', never, [
        Link<'payment_allocations_invoice_id_fkey', ['invoice_id'], 'sales_invoices', ['id']>,
        Link<'payment_allocations_payment_id_fkey', ['payment_id'], 'payments_received', ['id']>,
        Link<'payment_allocations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'payment_allocations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      payment_transactions: Table<{
        amount: number
        bank_name: string | null
        billing_date: string | null
        created_at: string
        id: string
        metadata: Json | null
        status: string
        subscription_id: string | null
        transaction_reference: string | null
      }, never, never, [
        Link<'payment_transactions_subscription_id_fkey', ['subscription_id'], 'client_agreements', ['id']>,
        Link<'payment_transactions_subscription_id_fkey', ['subscription_id'], 'platform_subscriptions', ['id']>,
      ]>
      payments_received: Table<{
        amount: number
        book_id: string
        created_at: string
        created_by: string | null
        customer_id: string
        id: string
        invoice_id: string | null
        method: string | null
        payment_date: string
        reference: string | null
      }, 'amount' | 'book_id' | 'customer_id', never, [
        Link<'payments_received_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'payments_received_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'payments_received_customer_id_fkey', ['customer_id'], 'client_cards', ['id']>,
        Link<'payments_received_customer_id_fkey', ['customer_id'], 'fin_customers', ['id']>,
        Link<'payments_received_invoice_id_fkey', ['invoice_id'], 'sales_invoices', ['id']>,
      ]>
      performance_metrics: Table<{
        context: Json | null
        created_at: string
        duration_ms: number | null
        id: string
        metric_type: string
        name: string | null
        route: string | null
        status_code: number | null
        success: boolean | null
      }, 'metric_type', never, []>
      permission_templates: Table<{
        created_at: string
        description: string | null
        id: string
        name: string
        permissions: string[]
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'permission_templates_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'permission_templates_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      petty_cash_accounts: Table<{
        book_id: string
        created_at: string
        current_balance: number
        float_amount: number
        id: string
        is_active: boolean
        linked_gl_account_id: string | null
        name: string
      }, 'book_id' | 'name', never, [
        Link<'petty_cash_accounts_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'petty_cash_accounts_linked_gl_account_id_fkey', ['linked_gl_account_id'], 'accounts', ['id']>,
      ]>
      petty_cash_transactions: Table<{
        amount: number
        created_at: string
        created_by: string | null
        description: string | null
        expense_account_id: string | null
        id: string
        petty_cash_account_id: string
        receipt_number: string | null
        tax_code: string | null
        transaction_date: string
        transaction_type: string
        vat_amount: number
      }, 'petty_cash_account_id', never, [
        Link<'petty_cash_transactions_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'petty_cash_transactions_expense_account_id_fkey', ['expense_account_id'], 'accounts', ['id']>,
        Link<'petty_cash_transactions_petty_cash_account_id_fkey', ['petty_cash_account_id'], 'petty_cash_accounts', ['id']>,
      ]>
      picking_slip_line_units: Table<{
        created_at: string
        id: string
        is_sandbox: boolean
        picking_slip_id: string
        picking_slip_line_id: string
        quantity: number
        tenant_id: string
        unit_id: string
      }, 'picking_slip_id' | 'picking_slip_line_id' | 'tenant_id' | 'unit_id', never, [
        Link<'picking_slip_line_units_picking_slip_id_fkey', ['picking_slip_id'], 'picking_slips', ['id']>,
        Link<'picking_slip_line_units_picking_slip_line_id_fkey', ['picking_slip_line_id'], 'picking_slip_lines', ['id']>,
        Link<'picking_slip_line_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'picking_slip_line_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'picking_slip_line_units_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'picking_slip_line_units_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      picking_slip_lines: Table<{
        created_at: string
        description: string | null
        id: string
        is_sandbox: boolean
        line_no: number | null
        picked_at: string | null
        picked_by: string | null
        picking_slip_id: string
        product_id: string | null
        qty_picked: number
        qty_to_pick: number
        sales_order_line_id: string | null
        tenant_id: string
      }, 'picking_slip_id' | 'tenant_id', never, [
        Link<'picking_slip_lines_picked_by_fkey', ['picked_by'], 'profiles', ['id']>,
        Link<'picking_slip_lines_picking_slip_id_fkey', ['picking_slip_id'], 'picking_slips', ['id']>,
        Link<'picking_slip_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'picking_slip_lines_sales_order_line_id_fkey', ['sales_order_line_id'], 'sales_order_lines', ['id']>,
        Link<'picking_slip_lines_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'picking_slip_lines_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      picking_slips: Table<{
        branch_id: string | null
        cancel_reason: string | null
        cancelled_at: string | null
        cancelled_by: string | null
        created_at: string
        created_by: string | null
        id: string
        is_sandbox: boolean
        picked_at: string | null
        picked_by: string | null
        sales_order_id: string
        slip_number: string | null
        status: string
        tenant_id: string
      }, 'sales_order_id' | 'tenant_id', never, [
        Link<'picking_slips_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'picking_slips_cancelled_by_fkey', ['cancelled_by'], 'profiles', ['id']>,
        Link<'picking_slips_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'picking_slips_picked_by_fkey', ['picked_by'], 'profiles', ['id']>,
        Link<'picking_slips_sales_order_id_fkey', ['sales_order_id'], 'sales_orders', ['id']>,
        Link<'picking_slips_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'picking_slips_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      platform_order_items: Table<{
        created_at: string
        id: string
        name: string | null
        order_id: string
        position: number
        quantity: number | null
        unit_price: number | null
      }, 'order_id', never, [
        Link<'platform_order_items_order_id_fkey', ['order_id'], 'platform_orders', ['id']>,
      ]>
      platform_orders: Table<{
        branch_id: string
        created_at: string
        customer_name: string | null
        customer_phone: string | null
        delivery_address: string | null
        estimated_prep_minutes: number | null
        id: string
        notes: string | null
        order_total: number | null
        platform: string
        platform_commission: number | null
        platform_order_id: string | null
        status: string
      }, 'branch_id' | 'platform', never, [
        Link<'platform_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      platform_settings: Table<{
        allow_robot_seeding: boolean
        billing_from: string | null
        created_at: string
        id: boolean
      }, never, never, []>
      platform_subscriptions: Table<{
        amount: number
        billing_cycle: string
        created_at: string
        customer_id: string
        id: string
        next_billing_date: string | null
        plan_name: string
        status: string
      }, 'customer_id', never, [
        Link<'platform_subscriptions_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'platform_subscriptions_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      popia_config: Table<{
        company_registration: string | null
        cookie_policy_text: string | null
        created_at: string
        id: string
        information_officer_email: string | null
        information_officer_name: string | null
        information_officer_phone: string | null
        is_published: boolean
        privacy_policy_text: string | null
        privacy_policy_version: string | null
        tenant_id: string
        terms_of_service_text: string | null
        updated_at: string
      }, 'tenant_id', never, [
        Link<'popia_config_tenant_id_fkey', ['tenant_id'], 'clients', ['id'], true>,
        Link<'popia_config_tenant_id_fkey', ['tenant_id'], 'customers', ['id'], true>,
      ]>
      pos_payments: Table<{
        amount: number
        client_leg_id: string | null
        created_at: string
        id: string
        is_sandbox: boolean
        payment_method: string | null
        sale_id: string
        tendered: number | null
        tip_amount: number | null
      }, 'amount' | 'sale_id', never, [
        Link<'pos_payments_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
      ]>
      pos_tables: Table<{
        assigned_waiter_id: string | null
        branch_id: string
        capacity: number
        created_at: string
        floor_plan_id: string | null
        floor_section: string | null
        guest_count: number | null
        height: number
        id: string
        occupied_at: string | null
        off_with_branch: boolean
        pos_x: number
        pos_y: number
        rotation: number
        seated_at: string | null
        section_id: string | null
        shape: string
        status: string
        table_number: string
        width: number
      }, 'branch_id' | 'table_number', never, [
        Link<'pos_tables_assigned_waiter_id_fkey', ['assigned_waiter_id'], 'profiles', ['id']>,
        Link<'pos_tables_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'pos_tables_floor_plan_id_fkey', ['floor_plan_id'], 'floor_plans', ['id']>,
        Link<'pos_tables_section_id_fkey', ['section_id'], 'floor_sections', ['id']>,
      ]>
      prep_sheet_items: Table<{
        closing_qty: number | null
        created_at: string
        group_code: string | null
        hourly_estimate: number | null
        id: string
        is_bstk: boolean | null
        is_pcon: boolean | null
        issued_qty: number | null
        opening_qty: number | null
        prep_sheet_id: string
        prepared_qty: number | null
        product_id: string
        unit_cost: number | null
        usage_factor: number | null
        wasted_qty: number | null
      }, 'prep_sheet_id' | 'product_id', never, [
        Link<'prep_sheet_items_prep_sheet_id_fkey', ['prep_sheet_id'], 'prep_sheets', ['id']>,
        Link<'prep_sheet_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      prep_sheets: Table<{
        branch_id: string
        created_at: string
        id: string
        sheet_type: string | null
        tenant_id: string
      }, 'branch_id' | 'tenant_id', never, [
        Link<'prep_sheets_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'prep_sheets_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'prep_sheets_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      price_change_history: Table<{
        changed_at: string
        changed_by_email: string | null
        created_at: string
        customer_id: string | null
        field: string
        id: string
        new_value: number | null
        old_value: number | null
        product_id: string
        source: string | null
      }, 'field' | 'product_id', never, [
        Link<'price_change_history_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'price_change_history_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'price_change_history_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      price_change_queue: Table<{
        created_at: string
        effective_at: string
        error: string | null
        id: string
        new_price: number | null
        price_level_id: string | null
        product_id: string
        scope: string | null
        status: string
        tenant_id: string
      }, 'effective_at' | 'product_id' | 'tenant_id', never, [
        Link<'price_change_queue_price_level_id_fkey', ['price_level_id'], 'price_levels', ['id']>,
        Link<'price_change_queue_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'price_change_queue_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'price_change_queue_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      price_levels: Table<{
        created_at: string
        default_discount_percent: number | null
        description: string | null
        id: string
        is_active: boolean
        is_default: boolean
        name: string
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'price_levels_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'price_levels_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      price_policies: Table<{
        created_at: string
        effective_from: string | null
        effective_until: string | null
        id: string
        is_active: boolean
        locked_price: number | null
        max_price: number | null
        min_price: number | null
        policy_type: string | null
        product_id: string | null
        requires_approval: boolean
        store_id: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'price_policies_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'price_policies_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'price_policies_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'price_policies_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      print_document_templates: Table<{
        blocks: Json
        branch_id: string | null
        created_at: string
        customer_id: string
        doc_type: string
        id: string
        is_default: boolean
        name: string | null
        paper_width: number | null
        updated_at: string | null
      }, 'customer_id' | 'doc_type', never, [
        Link<'print_document_templates_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'print_document_templates_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'print_document_templates_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      print_jobs: Table<{
        attempts: number
        branch_id: string
        claimed_by: string | null
        claimed_until: string | null
        created_at: string
        error_message: string | null
        id: string
        job_type: string | null
        max_attempts: number
        may_be_copy: boolean
        next_attempt_at: string
        order_number: string | null
        payload: Json | null
        printer_id: string | null
        status: string
      }, 'branch_id', never, [
        Link<'print_jobs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'print_jobs_printer_id_fkey', ['printer_id'], 'branch_printers', ['id']>,
      ]>
      product_barcodes: Table<{
        barcode: string
        barcode_type: string | null
        created_at: string
        id: string
        is_primary: boolean
        label: string | null
        pack_qty: number | null
        product_id: string
      }, 'barcode' | 'product_id', never, [
        Link<'product_barcodes_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      product_bundles: Table<{
        auto_break_down: boolean
        auto_deduct_child: boolean
        child_product_id: string
        child_quantity: number | null
        created_at: string
        id: string
        parent_product_id: string
        tenant_id: string
      }, 'child_product_id' | 'parent_product_id' | 'tenant_id', never, [
        Link<'product_bundles_child_product_id_fkey', ['child_product_id'], 'products', ['id']>,
        Link<'product_bundles_parent_product_id_fkey', ['parent_product_id'], 'products', ['id']>,
        Link<'product_bundles_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'product_bundles_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      product_categories: Table<{
        color: string | null
        created_at: string
        customer_id: string
        description: string | null
        display_order: number | null
        id: string
        import_batch_id: string | null
        is_active: boolean
        legacy_id: string | null
        legacy_source: string | null
        name: string
      }, 'customer_id' | 'name', never, [
        Link<'product_categories_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'product_categories_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'product_categories_import_batch_id_fkey', ['import_batch_id'], 'csv_import_batches', ['id']>,
      ]>
      product_groups: Table<{
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        name: string
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'product_groups_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'product_groups_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      product_modifier_groups: Table<{
        created_at: string
        id: string
        modifier_group_id: string
        product_id: string
      }, 'modifier_group_id' | 'product_id', never, [
        Link<'product_modifier_groups_modifier_group_id_fkey', ['modifier_group_id'], 'modifier_groups', ['id']>,
        Link<'product_modifier_groups_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      product_price_level_prices: Table<{
        created_at: string
        id: string
        price: number | null
        price_level_id: string
        product_id: string
      }, 'price_level_id' | 'product_id', never, [
        Link<'product_price_level_prices_price_level_id_fkey', ['price_level_id'], 'price_levels', ['id']>,
        Link<'product_price_level_prices_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      product_units: Table<{
        barcode: string | null
        created_at: string
        id: string
        is_active: boolean
        is_base_unit: boolean
        is_purchase_unit: boolean
        is_sell_unit: boolean
        product_id: string
        quantity_per_unit: number | null
        sell_price: number | null
        sort_order: number | null
        tenant_id: string | null
        unit_name: string
      }, 'product_id' | 'unit_name', never, [
        Link<'product_units_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'product_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'product_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      product_usage_signals: Table<{
        created_at: string
        id: string
        plan_limit_value: number | null
        recorded_at: string
        signal_type: string
        signal_value: number | null
        tenant_id: string
        utilisation_pct: number | null
      }, 'signal_type' | 'tenant_id', never, [
        Link<'product_usage_signals_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'product_usage_signals_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      product_variants: Table<{
        barcode: string | null
        color: string | null
        created_at: string
        id: string
        is_active: boolean
        price_adjustment: number | null
        product_id: string
        size: string | null
        sku: string
        stock_quantity: number | null
        variant_name: string
      }, 'product_id' | 'sku' | 'variant_name', never, [
        Link<'product_variants_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      production_batch_ingredients: Table<{
        actual_qty: number | null
        batch_id: string
        created_at: string
        expected_qty: number | null
        id: string
        notes: string | null
        product_id: string
        unit: string | null
        unit_cost: number | null
        variance_pct: number | null
      }, 'batch_id' | 'product_id', 'variance_pct', [
        Link<'production_batch_ingredients_batch_id_fkey', ['batch_id'], 'production_batches', ['id']>,
        Link<'production_batch_ingredients_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      production_batches: Table<{
        actual_yield: number | null
        batch_number: string | null
        branch_id: string
        cost_per_unit: number | null
        created_at: string
        expected_yield: number | null
        expiry_date: string | null
        id: string
        notes: string | null
        produced_by: string | null
        product_id: string
        production_date: string | null
        quantity_produced: number | null
        status: string
        tenant_id: string
        total_ingredient_cost: number | null
        unit: string | null
        yield_variance_pct: number | null
      }, 'branch_id' | 'product_id' | 'tenant_id', never, [
        Link<'production_batches_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'production_batches_produced_by_fkey', ['produced_by'], 'profiles', ['id']>,
        Link<'production_batches_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'production_batches_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'production_batches_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      products: Table<{
        allow_decimal_qty: boolean
        barcode: string | null
        base_gp_percent: number | null
        base_price: number | null
        base_unit: string | null
        bin_location: string | null
        bom_enabled: boolean
        brand: string | null
        calibre: string | null
        category: string | null
        category_id: string | null
        code: string | null
        colour: string | null
        consignment: boolean
        cost_excl: number | null
        cost_price: number | null
        created_at: string
        customer_id: string
        department_group_id: string | null
        description: string | null
        discount_percent: number | null
        display_order: number | null
        firearms_register: string | null
        flavour: string | null
        id: string
        image_url: string | null
        import_batch_id: string | null
        is_active: boolean
        item_code: string | null
        items_in_case: number | null
        kitchen_station_id: string | null
        legacy_id: string | null
        legacy_source: string | null
        max_discount_percent: number | null
        meal_type: string | null
        min_markup_percent: number | null
        model: string | null
        name: string
        off_with_department: boolean
        pack_qty_base: number | null
        pack_size: string | null
        part_number: string | null
        plu_code: string | null
        prep_time_minutes: number | null
        price: number | null
        product_group_id: string | null
        product_make: string | null
        product_type: string | null
        removable_ingredients: string[] | null
        retail_incl: number | null
        rrp1: number | null
        rrp2: number | null
        serial_tracking: boolean | null
        shelf_life_days: number | null
        size_label: string | null
        sku: string
        sold_unit: string | null
        special_cost: number | null
        special_price: number | null
        supplier_id: string | null
        target_gp_percent: number | null
        tenant_id: string | null
        tracking_mode: string | null
        unit: string | null
        vat_type: string | null
        wholesale1_incl: number | null
        wholesale2_incl: number | null
        wholesale3_incl: number | null
      }, 'customer_id' | 'name' | 'sku', 'code' | 'price' | 'tenant_id', [
        Link<'products_category_id_fkey', ['category_id'], 'product_categories', ['id']>,
        Link<'products_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'products_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'products_department_group_id_fkey', ['department_group_id'], 'department_groups', ['id']>,
        Link<'products_import_batch_id_fkey', ['import_batch_id'], 'csv_import_batches', ['id']>,
        Link<'products_kitchen_station_id_fkey', ['kitchen_station_id'], 'kitchen_stations', ['id']>,
        Link<'products_product_group_id_fkey', ['product_group_id'], 'product_groups', ['id']>,
        Link<'products_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'products_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
      ]>
      profiles: Table<{
        address_line_1: string | null
        address_line_2: string | null
        avatar_url: string | null
        blocked_at: string | null
        branch_id: string | null
        city: string | null
        country: string | null
        created_at: string
        customer_id: string | null
        email: string | null
        email_confirmed: boolean
        emergency_contact_name: string | null
        emergency_contact_phone: string | null
        emergency_contact_relationship: string | null
        full_name: string | null
        id: string
        marketing_consent: boolean
        marketing_consent_at: string | null
        marketing_consent_version: string | null
        phone: string | null
        phone_mfa_verified_at: string | null
        popia_accepted_at: string | null
        popia_version: string | null
        postal_code: string | null
        province: string | null
        terms_accepted_at: string | null
        terms_version: string | null
        waiter_code: string | null
      }, never, never, [
        Link<'profiles_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'profiles_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'profiles_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      promotions: Table<{
        applies_to: string | null
        created_at: string
        created_by: string | null
        description: string | null
        end_date: string
        id: string
        is_active: boolean
        name: string
        promotion_type: string | null
        start_date: string
        tenant_id: string
        value: number | null
      }, 'end_date' | 'name' | 'start_date' | 'tenant_id', never, [
        Link<'promotions_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'promotions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'promotions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      purchase_invoices: Table<{
        amount_paid: number
        book_id: string
        created_at: string
        created_by: string | null
        id: string
        invoice_date: string
        invoice_number: string | null
        shipping_cost: number
        supplier_id: string | null
        tax_code: string | null
        total_cost: number
        vat_amount: number
      }, 'book_id', never, [
        Link<'purchase_invoices_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'purchase_invoices_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'purchase_invoices_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'purchase_invoices_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
      ]>
      purchase_order_items: Table<{
        backorder_close_reason: string | null
        backorder_closed_at: string | null
        backorder_closed_by: string | null
        created_at: string
        description: string
        id: string
        product_id: string | null
        purchase_order_id: string
        quantity: number | null
        quantity_received: number | null
        subtotal: number | null
        unit_cost: number | null
        vat_amount: number | null
      }, 'description' | 'purchase_order_id', never, [
        Link<'purchase_order_items_backorder_closed_by_fkey', ['backorder_closed_by'], 'profiles', ['id']>,
        Link<'purchase_order_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'purchase_order_items_purchase_order_id_fkey', ['purchase_order_id'], 'purchase_orders', ['id']>,
      ]>
      purchase_order_suggestions: Table<{
        avg_daily_sales: number | null
        branch_id: string
        created_at: string
        current_stock: number | null
        id: string
        min_level: number | null
        product_id: string
        reason: string | null
        status: string
        suggested_qty: number | null
        supplier_id: string | null
        tenant_id: string
      }, 'branch_id' | 'product_id' | 'tenant_id', never, [
        Link<'purchase_order_suggestions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'purchase_order_suggestions_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'purchase_order_suggestions_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'purchase_order_suggestions_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'purchase_order_suggestions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'purchase_order_suggestions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      purchase_orders: Table<{
        approved_at: string | null
        approved_by: string | null
        branch_id: string | null
        created_at: string
        created_by: string | null
        expected_delivery_date: string | null
        id: string
        notes: string | null
        order_date: string | null
        po_number: string | null
        status: string
        supplier_id: string | null
        tenant_id: string
        total_amount: number | null
        total_vat: number | null
        updated_at: string
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'tenant_id', never, [
        Link<'purchase_orders_approved_by_fkey', ['approved_by'], 'profiles', ['id']>,
        Link<'purchase_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'purchase_orders_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'purchase_orders_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'purchase_orders_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'purchase_orders_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'purchase_orders_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'purchase_orders_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      quote_items: Table<{
        created_at: string
        description: string | null
        discount_percent: number
        id: string
        line_no: number | null
        line_total_excl: number | null
        priced_by: string | null
        product_id: string | null
        quantity: number
        quote_id: string
        subtotal: number | null
        unit_price: number
        vat_amount: number | null
        vat_rate: number | null
      }, 'quote_id', never, [
        Link<'quote_items_priced_by_fkey', ['priced_by'], 'profiles', ['id']>,
        Link<'quote_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'quote_items_quote_id_fkey', ['quote_id'], 'quotes', ['id']>,
      ]>
      quotes: Table<{
        accepted_by: string | null
        branch_id: string | null
        client_id: string | null
        converted_sale_id: string | null
        created_at: string
        created_by: string | null
        customer_email: string | null
        customer_name: string
        customer_phone: string | null
        id: string
        notes: string | null
        quote_number: string | null
        status: string
        subtotal: number
        tenant_id: string
        total_amount: number
        valid_until: string | null
        vat_amount: number
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'customer_name' | 'tenant_id', never, [
        Link<'quotes_accepted_by_fkey', ['accepted_by'], 'profiles', ['id']>,
        Link<'quotes_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'quotes_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'quotes_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'quotes_converted_sale_id_fkey', ['converted_sale_id'], 'sales', ['id']>,
        Link<'quotes_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'quotes_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'quotes_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'quotes_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      receipt_templates: Table<{
        branch_id: string | null
        business_address: string | null
        business_email: string | null
        business_name: string
        business_phone: string | null
        created_at: string
        customer_id: string
        font_size: number | null
        footer_text: string | null
        header_text: string | null
        id: string
        is_default: boolean
        logo_url: string | null
        paper_width: number | null
        registration_number: string | null
        show_barcode: boolean
        show_logo: boolean
        show_loyalty_qr: boolean | null
        show_qr_code: boolean
        tax_number: string | null
        template_name: string
        vat_rate: number | null
      }, 'business_name' | 'customer_id' | 'template_name', never, [
        Link<'receipt_templates_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'receipt_templates_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'receipt_templates_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      recipe_items: Table<{
        component_id: string
        created_at: string
        display_order: number | null
        id: string
        is_sub_recipe: boolean
        notes: string | null
        product_id: string
        quantity: number | null
        unit: string | null
        waste_factor: number | null
      }, 'component_id' | 'product_id', never, [
        Link<'recipe_items_component_id_fkey', ['component_id'], 'products', ['id']>,
        Link<'recipe_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      recipe_policies: Table<{
        allow_substitutions: boolean
        created_at: string
        current_version: number | null
        effective_from: string | null
        effective_until: string | null
        id: string
        is_active: boolean
        is_locked: boolean
        policy_type: string | null
        product_id: string | null
        requires_approval: boolean
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'recipe_policies_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'recipe_policies_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'recipe_policies_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      recipe_versions: Table<{
        change_summary: string | null
        created_at: string
        id: string
        is_active: boolean
        notes: string | null
        product_id: string
        snapshot: Json | null
        tenant_id: string
        version_number: number
      }, 'product_id' | 'tenant_id' | 'version_number', never, [
        Link<'recipe_versions_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'recipe_versions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'recipe_versions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      recurring_journal_lines: Table<{
        account_id: string
        created_at: string
        credit: number
        debit: number
        description: string | null
        id: string
        recurring_journal_id: string
      }, 'account_id' | 'recurring_journal_id', never, [
        Link<'recurring_journal_lines_account_id_fkey', ['account_id'], 'accounts', ['id']>,
        Link<'recurring_journal_lines_recurring_journal_id_fkey', ['recurring_journal_id'], 'recurring_journals', ['id']>,
      ]>
      recurring_journals: Table<{
        book_id: string
        created_at: string
        day_of_month: number | null
        description: string | null
        frequency: string
        id: string
        is_active: boolean
        last_run_date: string | null
        name: string
        next_run_date: string
      }, 'book_id' | 'name' | 'next_run_date', never, [
        Link<'recurring_journals_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      refund_lines: Table<{
        created_at: string
        id: string
        line_total: number
        product_id: string | null
        quantity: number
        refund_id: string
        sale_item_id: string | null
        unit_price: number
      }, 'refund_id', never, [
        Link<'refund_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'refund_lines_refund_id_fkey', ['refund_id'], 'refunds', ['id']>,
        Link<'refund_lines_sale_item_id_fkey', ['sale_item_id'], 'sale_items', ['id']>,
      ]>
      refund_vouchers: Table<{
        branch_id: string | null
        created_at: string
        expires_at: string | null
        id: string
        issued_by: string | null
        original_amount: number
        parent_voucher_id: string | null
        redeemed_at: string | null
        redeemed_by: string | null
        remaining_balance: number
        status: string
        tenant_id: string
        voucher_code: string
      }, 'original_amount' | 'remaining_balance' | 'tenant_id' | 'voucher_code', never, [
        Link<'refund_vouchers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'refund_vouchers_issued_by_fkey', ['issued_by'], 'profiles', ['id']>,
        Link<'refund_vouchers_parent_voucher_id_fkey', ['parent_voucher_id'], 'refund_vouchers', ['id']>,
        Link<'refund_vouchers_redeemed_by_fkey', ['redeemed_by'], 'profiles', ['id']>,
        Link<'refund_vouchers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'refund_vouchers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      refunds: Table<{
        approval_request_id: string | null
        approved_by: string | null
        branch_id: string
        created_at: string
        id: string
        notes: string | null
        original_sale_id: string | null
        paid_sale_id: string | null
        payment_method: string | null
        reason: string | null
        refund_number: string | null
        refunded_by: string | null
        status: string
        tenant_id: string
        total_amount: number
      }, 'branch_id' | 'tenant_id', never, [
        Link<'refunds_approval_request_id_fkey', ['approval_request_id'], 'approval_requests', ['id']>,
        Link<'refunds_approved_by_fkey', ['approved_by'], 'profiles', ['id']>,
        Link<'refunds_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'refunds_original_sale_id_fkey', ['original_sale_id'], 'sales', ['id']>,
        Link<'refunds_paid_sale_id_fkey', ['paid_sale_id'], 'sales', ['id']>,
        Link<'refunds_refunded_by_fkey', ['refunded_by'], 'profiles', ['id']>,
        Link<'refunds_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'refunds_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      regions: Table<{
        code: string | null
        created_at: string
        customer_id: string
        id: string
        is_active: boolean
        name: string
        tenant_id: string | null
      }, 'customer_id' | 'name', 'tenant_id', [
        Link<'regions_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'regions_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      releases: Table<{
        created_at: string
        id: string
        is_published: boolean
        notes: string | null
        published_at: string | null
        summary: string
        title: string
        version: string
      }, 'summary' | 'title' | 'version', never, []>
      reorder_levels: Table<{
        auto_po: boolean
        branch_id: string
        created_at: string
        id: string
        lead_days: number | null
        max_level: number | null
        min_level: number | null
        product_id: string
        reorder_qty: number | null
        tenant_id: string
      }, 'branch_id' | 'product_id' | 'tenant_id', never, [
        Link<'reorder_levels_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'reorder_levels_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'reorder_levels_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'reorder_levels_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      reservations: Table<{
        branch_id: string
        created_at: string
        customer_name: string
        customer_phone: string | null
        id: string
        notes: string | null
        party_size: number
        reservation_date: string
        reservation_time: string
        status: string
        table_number: string | null
        tenant_id: string
        updated_at: string
      }, 'branch_id' | 'customer_name' | 'reservation_date' | 'reservation_time' | 'tenant_id', never, [
        Link<'reservations_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'reservations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'reservations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      revenue_snapshots: Table<{
        active_subscriptions: number
        arr: number
        created_at: string
        id: string
        mrr: number
        snapshot_date: string
        trial_count: number
      }, 'snapshot_date', never, []>
      robot_test_defects: Table<{
        auto_fixed: boolean
        created_at: string
        id: string
        issue: string | null
        module: string | null
        proposed_fix: string | null
        root_cause: string | null
        route: string | null
        run_id: string
        severity: string | null
        status: string
      }, 'run_id', never, [
        Link<'robot_test_defects_run_id_fkey', ['run_id'], 'robot_test_runs', ['id']>,
      ]>
      robot_test_results: Table<{
        actual_result: string | null
        created_at: string
        error_log: string | null
        expected_result: string | null
        id: string
        module: string | null
        run_id: string
        status: string | null
        test_name: string | null
      }, 'run_id', never, [
        Link<'robot_test_results_run_id_fkey', ['run_id'], 'robot_test_runs', ['id']>,
      ]>
      robot_test_runs: Table<{
        created_at: string
        critical_count: number
        fail_count: number
        id: string
        mode: string | null
        pass_count: number
        stability_score: number | null
        started_at: string
        warning_count: number
      }, never, never, []>
      royalty_calculations: Table<{
        created_at: string
        gross_sales: number
        id: string
        period_end: string
        period_start: string
        royalty_amount: number
        status: string | null
        store_id: string | null
        tenant_id: string
      }, 'period_end' | 'period_start' | 'tenant_id', never, [
        Link<'royalty_calculations_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'royalty_calculations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'royalty_calculations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      sale_items: Table<{
        cart_line: Json | null
        combo_id: string | null
        cost_amount: number | null
        created_at: string
        discount_amount: number | null
        id: string
        is_historical: boolean
        net_amount: number | null
        product_id: string | null
        product_name: string | null
        quantity: number
        sale_id: string
        subtotal: number
        total_price: number | null
        unit_price: number
        vat_amount: number | null
        vat_code: string | null
      }, 'sale_id', 'total_price', [
        Link<'sale_items_combo_id_fkey', ['combo_id'], 'combos', ['id']>,
        Link<'sale_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'sale_items_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
      ]>
      sale_modifiers: Table<{
        created_at: string
        id: string
        modifier_item_id: string | null
        name: string | null
        price_adjustment: number
        quantity: number
        sale_item_id: string
      }, 'sale_item_id', never, [
        Link<'sale_modifiers_modifier_item_id_fkey', ['modifier_item_id'], 'modifier_items', ['id']>,
        Link<'sale_modifiers_sale_item_id_fkey', ['sale_item_id'], 'sale_items', ['id']>,
      ]>
      sales: Table<{
        branch_id: string | null
        cash_session_id: string | null
        client_sale_id: string | null
        created_at: string
        customer_name: string | null
        discount_amount: number
        discount_reason: string | null
        effective_trading_date: string | null
        guest_count: number | null
        hdc_activated_by: string | null
        hdc_reason: string | null
        hdc_session_id: string | null
        id: string
        import_batch_id: string | null
        invoice_number: string | null
        is_historical: boolean
        is_historical_capture: boolean
        is_sandbox: boolean
        legacy_id: string | null
        legacy_source: string | null
        loyalty_discount_amount: number
        loyalty_points_earned: number
        loyalty_points_redeemed: number
        notes: string | null
        offline_sync_status: string | null
        offline_synced_at: string | null
        order_number: string | null
        order_status: string
        order_type: string | null
        patron_id: string | null
        payment_method: string | null
        payment_status: string
        sale_date: string | null
        shift_id: string | null
        status: string | null
        subtotal: number
        table_id: string | null
        table_number: string | null
        tax_amount: number
        terminal_id: string | null
        tip_amount: number
        total_amount: number
        trading_date: string | null
        updated_at: string
        user_id: string | null
        waiter_id: string | null
      }, never, 'sale_date' | 'status', [
        Link<'sales_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sales_cash_session_id_fkey', ['cash_session_id'], 'cash_register_sessions', ['id']>,
        Link<'sales_hdc_activated_by_fkey', ['hdc_activated_by'], 'profiles', ['id']>,
        Link<'sales_import_batch_id_fkey', ['import_batch_id'], 'csv_import_batches', ['id']>,
        Link<'sales_table_id_fkey', ['table_id'], 'pos_tables', ['id']>,
        Link<'sales_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'sales_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
        Link<'sales_user_id_fkey', ['user_id'], 'profiles', ['id']>,
        Link<'sales_waiter_id_fkey', ['waiter_id'], 'profiles', ['id']>,
      ]>
      sales_invoice_lines: Table<{
        created_at: string
        delivery_note_item_id: string | null
        description: string | null
        discount_percent: number
        id: string
        invoice_id: string
        line_no: number | null
        line_total_excl: number | null
        product_id: string | null
        quantity: number
        sales_order_line_id: string | null
        tenant_id: string
        unit_price_excl: number
        vat_amount: number | null
        vat_rate: number | null
      }, 'invoice_id' | 'tenant_id', never, [
        Link<'sales_invoice_lines_delivery_note_item_id_fkey', ['delivery_note_item_id'], 'delivery_note_items', ['id']>,
        Link<'sales_invoice_lines_invoice_id_fkey', ['invoice_id'], 'sales_invoices', ['id']>,
        Link<'sales_invoice_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'sales_invoice_lines_sales_order_line_id_fkey', ['sales_order_line_id'], 'sales_order_lines', ['id']>,
        Link<'sales_invoice_lines_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'sales_invoice_lines_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      sales_invoices: Table<{
        amount_paid: number
        book_id: string
        branch_id: string | null
        client_reference: string | null
        client_sale_id: string | null
        created_at: string
        created_by: string | null
        customer_id: string | null
        delivery_address: string | null
        delivery_date: string | null
        due_date: string | null
        id: string
        invoice_date: string
        invoice_number: string | null
        notes: string | null
        paper: Json | null
        status: string
        subtotal: number
        total_amount: number
        vat_amount: number
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'book_id', never, [
        Link<'sales_invoices_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'sales_invoices_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sales_invoices_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'sales_invoices_customer_id_fkey', ['customer_id'], 'client_cards', ['id']>,
        Link<'sales_invoices_customer_id_fkey', ['customer_id'], 'fin_customers', ['id']>,
        Link<'sales_invoices_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      sales_order_lines: Table<{
        created_at: string
        description: string | null
        discount_percent: number
        id: string
        line_no: number | null
        line_total_excl: number | null
        product_id: string | null
        quantity_allocated: number
        quantity_cancelled: number
        quantity_delivered: number
        quantity_invoiced: number
        quantity_ordered: number
        quantity_picked: number
        sales_order_id: string
        tenant_id: string
        unit_price_excl: number
        vat_amount: number | null
        vat_rate: number | null
      }, 'sales_order_id' | 'tenant_id', never, [
        Link<'sales_order_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'sales_order_lines_sales_order_id_fkey', ['sales_order_id'], 'sales_orders', ['id']>,
        Link<'sales_order_lines_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'sales_order_lines_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      sales_orders: Table<{
        book_id: string | null
        branch_id: string | null
        client_id: string | null
        client_reference: string | null
        created_at: string
        id: string
        is_sandbox: boolean
        notes: string | null
        order_date: string
        order_number: string | null
        quote_id: string | null
        required_date: string | null
        status: string
        subtotal_excl: number
        tenant_id: string
        total_incl: number
        vat_amount: number
        void_reason: string | null
        voided_at: string | null
        voided_by: string | null
      }, 'tenant_id', never, [
        Link<'sales_orders_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'sales_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sales_orders_client_id_fkey', ['client_id'], 'client_cards', ['id']>,
        Link<'sales_orders_client_id_fkey', ['client_id'], 'fin_customers', ['id']>,
        Link<'sales_orders_quote_id_fkey', ['quote_id'], 'quotes', ['id']>,
        Link<'sales_orders_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'sales_orders_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'sales_orders_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      sales_reps: Table<{
        code: string
        commission_rate: number
        commission_type: string
        created_at: string
        id: string
        is_active: boolean
        name: string
        tenant_id: string
      }, 'code' | 'name' | 'tenant_id', never, [
        Link<'sales_reps_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'sales_reps_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      security_audit_log: Table<{
        action_type: string
        action_words: string | null
        amount: number | null
        branch_id: string | null
        created_at: string
        entity_type: string | null
        id: string
        reason: string | null
        risk_level: string
        tenant_id: string
        user_name: string | null
      }, 'action_type' | 'tenant_id', 'action_words', [
        Link<'security_audit_log_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'security_audit_log_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'security_audit_log_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      security_incidents: Table<{
        created_at: string
        id: string
        incident_type: string
        ip_address: string | null
        resolved_at: string | null
        resolved_by: string | null
        severity: string
        status: string
      }, 'incident_type', never, [
        Link<'security_incidents_resolved_by_fkey', ['resolved_by'], 'profiles', ['id']>,
      ]>
      set_menu_items: Table<{
        course_group: string | null
        created_at: string
        display_order: number | null
        id: string
        price_adjustment: number | null
        product_id: string
        set_menu_id: string
      }, 'product_id' | 'set_menu_id', never, [
        Link<'set_menu_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'set_menu_items_set_menu_id_fkey', ['set_menu_id'], 'set_menus', ['id']>,
      ]>
      set_menu_limits: Table<{
        course_group: string
        created_at: string
        id: string
        max_select: number | null
        min_select: number | null
        set_menu_id: string
      }, 'course_group' | 'set_menu_id', never, [
        Link<'set_menu_limits_set_menu_id_fkey', ['set_menu_id'], 'set_menus', ['id']>,
      ]>
      set_menus: Table<{
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        name: string
        price: number | null
        tenant_id: string
      }, 'name' | 'tenant_id', never, [
        Link<'set_menus_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'set_menus_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      sharing_rule_overrides: Table<{
        branch_id: string
        created_at: string
        customer_id: string
        entity_type: string
        id: string
        mode: string
      }, 'branch_id' | 'customer_id' | 'entity_type' | 'mode', never, [
        Link<'sharing_rule_overrides_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sharing_rule_overrides_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'sharing_rule_overrides_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      sharing_rules: Table<{
        created_at: string
        customer_id: string
        default_mode: string
        entity_type: string
        id: string
      }, 'customer_id' | 'entity_type', never, [
        Link<'sharing_rules_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'sharing_rules_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]>
      shift_checklists: Table<{
        branch_id: string
        checklist_date: string
        created_at: string
        id: string
        items: Json
        shift_type: string
        status: string
        tenant_id: string
      }, 'branch_id' | 'checklist_date' | 'shift_type' | 'tenant_id', never, [
        Link<'shift_checklists_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'shift_checklists_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'shift_checklists_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      signup_onboarding_checklist: Table<{
        add_product: boolean
        add_staff: boolean
        add_stock: boolean
        completed_at: string | null
        configure_payments: boolean
        created_at: string
        id: string
        make_first_sale: boolean
        tenant_id: string | null
        user_id: string
        watch_setup_video: boolean
      }, 'user_id', never, [
        Link<'signup_onboarding_checklist_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'signup_onboarding_checklist_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'signup_onboarding_checklist_user_id_fkey', ['user_id'], 'profiles', ['id'], true>,
      ]>
      staff_attendance: Table<{
        branch_id: string
        clock_in: string
        clock_out: string | null
        created_at: string
        hours_worked: number | null
        id: string
        notes: string | null
        status: string
        tenant_id: string | null
        user_id: string | null
      }, 'branch_id', never, [
        Link<'staff_attendance_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'staff_attendance_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'staff_attendance_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'staff_attendance_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      stock_adjustments: Table<{
        adjusted_by: string | null
        adjustment_type: string | null
        branch_id: string
        created_at: string
        id: string
        notes: string | null
        product_id: string
        quantity_change: number
        reason_code: string | null
        unit_ids: string[] | null
      }, 'branch_id' | 'product_id', never, [
        Link<'stock_adjustments_adjusted_by_fkey', ['adjusted_by'], 'profiles', ['id']>,
        Link<'stock_adjustments_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_adjustments_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      stock_allocations: Table<{
        branch_id: string | null
        created_at: string
        id: string
        is_sandbox: boolean
        product_id: string
        quantity: number
        release_reason: string | null
        released: boolean
        released_at: string | null
        source_id: string | null
        source_line_id: string | null
        source_type: string
        tenant_id: string
        unit_id: string | null
      }, 'product_id' | 'tenant_id', never, [
        Link<'stock_allocations_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_allocations_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_allocations_source_id_fkey', ['source_id'], 'sales_orders', ['id']>,
        Link<'stock_allocations_source_line_id_fkey', ['source_line_id'], 'sales_order_lines', ['id']>,
        Link<'stock_allocations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_allocations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'stock_allocations_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'stock_allocations_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      stock_batches: Table<{
        batch_number: string
        branch_id: string
        cost_per_unit: number | null
        created_at: string
        expiry_date: string | null
        grv_line_id: string | null
        id: string
        product_id: string
        quantity_received: number | null
        quantity_remaining: number | null
        received_at: string | null
        status: string
        supplier_id: string | null
        tenant_id: string
      }, 'batch_number' | 'branch_id' | 'product_id' | 'tenant_id', never, [
        Link<'stock_batches_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_batches_grv_line_id_fkey', ['grv_line_id'], 'grv_lines', ['id']>,
        Link<'stock_batches_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_batches_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'stock_batches_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'stock_batches_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_batches_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stock_import_logs: Table<{
        branch_id: string | null
        created_at: string
        error_count: number | null
        errors: Json | null
        file_name: string | null
        id: string
        imported_by: string | null
        success_count: number | null
        tenant_id: string
        total_rows: number | null
      }, 'tenant_id', never, [
        Link<'stock_import_logs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_import_logs_imported_by_fkey', ['imported_by'], 'profiles', ['id']>,
        Link<'stock_import_logs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_import_logs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stock_issue_items: Table<{
        created_at: string
        id: string
        product_id: string
        quantity: number | null
        reason: string | null
        stock_issue_id: string
        unit_cost: number | null
      }, 'product_id' | 'stock_issue_id', never, [
        Link<'stock_issue_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_issue_items_stock_issue_id_fkey', ['stock_issue_id'], 'stock_issues', ['id']>,
      ]>
      stock_issues: Table<{
        branch_id: string
        created_at: string
        id: string
        issue_number: string | null
        issue_type: string | null
        issued_by: string | null
        notes: string | null
        status: string
        tenant_id: string
      }, 'branch_id' | 'tenant_id', never, [
        Link<'stock_issues_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_issues_issued_by_fkey', ['issued_by'], 'profiles', ['id']>,
        Link<'stock_issues_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_issues_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stock_location_inventory: Table<{
        branch_id: string
        created_at: string
        id: string
        location_id: string
        max_level: number | null
        min_level: number | null
        par_level: number | null
        product_id: string
        qty_on_hand: number
      }, 'branch_id' | 'location_id' | 'product_id', never, [
        Link<'stock_location_inventory_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_location_inventory_location_id_fkey', ['location_id'], 'stock_locations', ['id']>,
        Link<'stock_location_inventory_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      stock_location_transfer_lines: Table<{
        created_at: string
        id: string
        product_id: string
        qty_sent: number
        transfer_id: string
      }, 'product_id' | 'qty_sent' | 'transfer_id', never, [
        Link<'stock_location_transfer_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_location_transfer_lines_transfer_id_fkey', ['transfer_id'], 'stock_location_transfers', ['id']>,
      ]>
      stock_location_transfers: Table<{
        branch_id: string
        created_at: string
        from_location_id: string
        id: string
        reference: string | null
        sent_at: string | null
        status: string
        tenant_id: string
        to_location_id: string
      }, 'branch_id' | 'from_location_id' | 'tenant_id' | 'to_location_id', never, [
        Link<'stock_location_transfers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_location_transfers_from_location_id_fkey', ['from_location_id'], 'stock_locations', ['id']>,
        Link<'stock_location_transfers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_location_transfers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'stock_location_transfers_to_location_id_fkey', ['to_location_id'], 'stock_locations', ['id']>,
      ]>
      stock_locations: Table<{
        branch_id: string
        code: string | null
        created_at: string
        id: string
        is_active: boolean
        is_default_grv: boolean
        is_default_sales: boolean
        kind: string | null
        name: string
        tenant_id: string
      }, 'branch_id' | 'name' | 'tenant_id', never, [
        Link<'stock_locations_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_locations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_locations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stock_movements: Table<{
        awaits_posting: boolean
        balance_after: number | null
        branch_id: string
        created_at: string
        created_by: string | null
        id: string
        is_sandbox: boolean
        moved_at: string
        movement_type: string
        notes: string | null
        product_id: string
        quantity: number
        reference_id: string | null
        reference_type: string | null
        revalued: number
        unit_cost: number | null
      }, 'branch_id' | 'movement_type' | 'product_id' | 'quantity', never, [
        Link<'stock_movements_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_movements_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'stock_movements_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      stock_points: Table<{
        branch_id: string
        created_at: string
        id: string
        is_active: boolean
        location_type: string | null
        name: string | null
        tenant_id: string | null
      }, 'branch_id', never, [
        Link<'stock_points_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_points_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_points_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stock_unit_events: Table<{
        actor_id: string | null
        created_at: string
        event_type: string | null
        id: string
        is_sandbox: boolean
        new_status: string | null
        notes: string | null
        occurred_at: string
        previous_status: string | null
        source_id: string | null
        source_line_id: string | null
        source_type: string | null
        tenant_id: string | null
        to_branch_id: string | null
        unit_id: string
      }, 'unit_id', never, [
        Link<'stock_unit_events_actor_id_fkey', ['actor_id'], 'profiles', ['id']>,
        Link<'stock_unit_events_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_unit_events_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'stock_unit_events_to_branch_id_fkey', ['to_branch_id'], 'branches', ['id']>,
        Link<'stock_unit_events_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'stock_unit_events_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      stock_unit_identifiers: Table<{
        created_at: string
        id: string
        identifier_type: string | null
        identifier_value: string | null
        is_primary: boolean
        unit_id: string
      }, 'unit_id', never, [
        Link<'stock_unit_identifiers_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'stock_unit_identifiers_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]>
      stock_units: Table<{
        batch_id: string | null
        branch_id: string | null
        client_id: string | null
        condition: string | null
        cost: number | null
        created_at: string
        created_by: string | null
        current_location_id: string | null
        grv_line_id: string | null
        id: string
        notes: string | null
        product_id: string
        received_at: string | null
        sale_id: string | null
        sales_order_line_id: string | null
        serial_number: string | null
        sold_at: string | null
        status: string
        supplier_id: string | null
        tenant_id: string
        unit_number: string | null
        warranty_expires_at: string | null
        warranty_starts_at: string | null
      }, 'product_id' | 'tenant_id', never, [
        Link<'stock_units_batch_id_fkey', ['batch_id'], 'stock_batch_list', ['id']>,
        Link<'stock_units_batch_id_fkey', ['batch_id'], 'stock_batches', ['id']>,
        Link<'stock_units_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_units_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'stock_units_current_location_id_fkey', ['current_location_id'], 'stock_locations', ['id']>,
        Link<'stock_units_grv_line_id_fkey', ['grv_line_id'], 'grv_lines', ['id']>,
        Link<'stock_units_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_units_sales_order_line_id_fkey', ['sales_order_line_id'], 'sales_order_lines', ['id']>,
        Link<'stock_units_supplier_id_fkey', ['supplier_id'], 'fin_suppliers', ['id']>,
        Link<'stock_units_supplier_id_fkey', ['supplier_id'], 'suppliers', ['id']>,
        Link<'stock_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stocktake_count_links: Table<{
        branch_id: string | null
        channel: string | null
        created_at: string
        created_by: string | null
        expires_at: string
        id: string
        is_sandbox: boolean
        last_used_at: string | null
        pin: string | null
        recipient_contact: string | null
        recipient_name: string
        revoked_at: string | null
        sms_sends: number
        stocktake_id: string
        tenant_id: string
        token_hash: string
        wrong_pins: number
      }, 'recipient_name' | 'stocktake_id' | 'tenant_id' | 'token_hash', never, [
        Link<'stocktake_count_links_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stocktake_count_links_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'stocktake_count_links_stocktake_id_fkey', ['stocktake_id'], 'stocktakes', ['id']>,
        Link<'stocktake_count_links_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stocktake_count_links_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stocktake_events: Table<{
        actor_id: string | null
        branch_id: string | null
        created_at: string
        details: Json | null
        event_type: string | null
        id: string
        item_id: string | null
        stocktake_id: string
        tenant_id: string | null
      }, 'stocktake_id', never, [
        Link<'stocktake_events_actor_id_fkey', ['actor_id'], 'profiles', ['id']>,
        Link<'stocktake_events_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stocktake_events_item_id_fkey', ['item_id'], 'stocktake_items', ['id']>,
        Link<'stocktake_events_stocktake_id_fkey', ['stocktake_id'], 'stocktakes', ['id']>,
        Link<'stocktake_events_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stocktake_events_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stocktake_items: Table<{
        branch_id: string | null
        cost_price: number | null
        counted_at: string | null
        counted_by: string | null
        counted_qty: number | null
        created_at: string
        id: string
        notes: string | null
        product_id: string
        stocktake_id: string
        system_qty: number | null
        tenant_id: string | null
        variance_qty: number | null
        variance_value: number | null
      }, 'product_id' | 'stocktake_id', never, [
        Link<'stocktake_items_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stocktake_items_counted_by_fkey', ['counted_by'], 'profiles', ['id']>,
        Link<'stocktake_items_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stocktake_items_stocktake_id_fkey', ['stocktake_id'], 'stocktakes', ['id']>,
        Link<'stocktake_items_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stocktake_items_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      stocktakes: Table<{
        approved_by: string | null
        branch_id: string
        capture_photos: Json | null
        completed_at: string | null
        counted_by: string | null
        created_at: string
        id: string
        notes: string | null
        posted_at: string | null
        scope_details: Json | null
        scope_type: string | null
        started_at: string
        status: string
        stocktake_date: string | null
        stocktake_number: string | null
        tenant_id: string
        total_variance_value: number | null
      }, 'branch_id' | 'tenant_id', 'stocktake_date', [
        Link<'stocktakes_approved_by_fkey', ['approved_by'], 'profiles', ['id']>,
        Link<'stocktakes_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stocktakes_counted_by_fkey', ['counted_by'], 'profiles', ['id']>,
        Link<'stocktakes_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stocktakes_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      store_requests: Table<{
        created_at: string
        id: string
        payload: Json | null
        request_type: string | null
        status: string
        store_id: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'store_requests_store_id_fkey', ['store_id'], 'branches', ['id']>,
        Link<'store_requests_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'store_requests_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      subscription_addons: Table<{
        addon_type: string | null
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        monthly_price: number
        name: string
      }, 'name', never, []>
      subscription_billing_runs: Table<{
        amount: number
        asked_at: string | null
        bill: Json
        billing_date: string
        created_at: string
        id: string
        next_try_on: string | null
        notes: string | null
        paid_at: string | null
        period_end: string | null
        period_start: string | null
        status: string
        tenant_subscription_id: string
        tries: number
      }, 'bill' | 'billing_date' | 'tenant_subscription_id', never, [
        Link<'subscription_billing_runs_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'company_subscriptions', ['id']>,
        Link<'subscription_billing_runs_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'tenant_subscriptions', ['id']>,
      ]>
      subscription_failed_charges: Table<{
        amount: number
        billing_run_id: string | null
        created_at: string
        failed_at: string
        id: string
        reason: string | null
        resolved_at: string | null
        retry_count: number
        tenant_subscription_id: string
      }, 'tenant_subscription_id', never, [
        Link<'subscription_failed_charges_billing_run_id_fkey', ['billing_run_id'], 'subscription_billing_runs', ['id'], true>,
        Link<'subscription_failed_charges_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'company_subscriptions', ['id']>,
        Link<'subscription_failed_charges_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'tenant_subscriptions', ['id']>,
      ]>
      subscription_invoices: Table<{
        amount: number
        bill: Json | null
        billing_run_id: string | null
        created_at: string
        discount_amount: number
        document_type: string
        due_date: string | null
        id: string
        invoice_number: string | null
        issued_at: string
        mail_wanted_at: string | null
        paid_at: string | null
        payment_link: string | null
        status: string
        subtotal: number
        tax_amount: number
        tenant_id: string
        tenant_subscription_id: string | null
      }, 'tenant_id', never, [
        Link<'subscription_invoices_billing_run_id_fkey', ['billing_run_id'], 'subscription_billing_runs', ['id']>,
        Link<'subscription_invoices_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'subscription_invoices_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'subscription_invoices_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'company_subscriptions', ['id']>,
        Link<'subscription_invoices_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'tenant_subscriptions', ['id']>,
      ]>
      subscription_plans: Table<{
        created_at: string
        description: string | null
        id: string
        is_active: boolean
        is_hidden: boolean
        max_stores: number | null
        max_terminals_per_store: number | null
        monthly_price: number | null
        name: string
        slug: string | null
        sort_order: number
        yearly_price: number | null
      }, 'name', never, []>
      subscription_usage_logs: Table<{
        caller_ip: string | null
        count: number | null
        created_at: string
        feature: string | null
        id: string
        metadata: Json | null
        metric: string
        recorded_at: string
        tenant_id: string | null
        user_id: string | null
      }, 'metric', never, [
        Link<'subscription_usage_logs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'subscription_usage_logs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'subscription_usage_logs_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      support_agents: Table<{
        created_at: string
        id: string
        is_active: boolean
        max_concurrent_chats: number
        user_id: string
      }, 'user_id', never, [
        Link<'support_agents_user_id_fkey', ['user_id'], 'profiles', ['id'], true>,
      ]>
      support_messages: Table<{
        attachments: string[] | null
        created_at: string
        id: string
        is_internal_note: boolean
        message: string | null
        ticket_id: string
        user_id: string | null
      }, 'ticket_id', never, [
        Link<'support_messages_ticket_id_fkey', ['ticket_id'], 'support_tickets', ['id']>,
        Link<'support_messages_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      support_remote_input_log: Table<{
        agent_user_id: string | null
        block_reason: string | null
        blocked: boolean
        created_at: string
        event_kind: string
        id: string
        payload: Json | null
        session_id: string | null
        target_selector: string | null
      }, 'event_kind', never, [
        Link<'support_remote_input_log_agent_user_id_fkey', ['agent_user_id'], 'profiles', ['id']>,
        Link<'support_remote_input_log_session_id_fkey', ['session_id'], 'support_screen_sessions', ['id']>,
      ]>
      support_screen_sessions: Table<{
        accepted_at: string | null
        agent_user_id: string | null
        branch_id: string | null
        created_at: string
        decline_reason: string | null
        device_key: string
        device_label: string | null
        device_type: string | null
        ended_at: string | null
        id: string
        mode: string
        remote_control_enabled: boolean
        requested_at: string
        status: string
        tenant_id: string | null
      }, 'device_key', never, [
        Link<'support_screen_sessions_agent_user_id_fkey', ['agent_user_id'], 'profiles', ['id']>,
        Link<'support_screen_sessions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'support_screen_sessions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'support_screen_sessions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      support_tickets: Table<{
        attachments: string[] | null
        category: string | null
        created_at: string
        created_by: string | null
        description: string | null
        email_from: string | null
        id: string
        priority: string
        source: string | null
        status: string
        subject: string | null
        ticket_number: string | null
        told_at: string | null
      }, never, never, [
        Link<'support_tickets_created_by_fkey', ['created_by'], 'profiles', ['id']>,
      ]>
      sync_events: Table<{
        branch_id: string | null
        bundle_id: string | null
        created_at: string
        direction: string | null
        entity: string | null
        error: string | null
        finished_at: string | null
        id: string
        row_count: number
        started_at: string
        status: string | null
        terminal_id: string | null
      }, never, never, [
        Link<'sync_events_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sync_events_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'sync_events_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      system_backups: Table<{
        backup_name: string | null
        backup_scope: string | null
        branch_id: string | null
        company: string | null
        compressed_bytes: number | null
        created_at: string
        customer_id: string | null
        id: string
        notes: string | null
        place: string | null
        record_counts: Json | null
        records: number | null
        restored_at: string | null
        size_bytes: number | null
        status: string | null
        storage_bucket: string | null
        storage_path: string | null
        table_count: number | null
        tables_included: string[] | null
        terminal_id: string | null
      }, never, 'table_count', [
        Link<'system_backups_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'system_backups_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'system_backups_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'system_backups_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'system_backups_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      tax_codes: Table<{
        book_id: string
        code: string
        created_at: string
        id: string
        is_active: boolean
        rate: number
      }, 'book_id' | 'code', never, [
        Link<'tax_codes_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]>
      tenant_subscription_addons: Table<{
        addon_id: string
        branch_id: string | null
        created_at: string
        deactivated_at: string | null
        id: string
        quantity: number
        tenant_subscription_id: string
      }, 'addon_id' | 'tenant_subscription_id', never, [
        Link<'tenant_subscription_addons_addon_id_fkey', ['addon_id'], 'subscription_addons', ['id']>,
        Link<'tenant_subscription_addons_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'tenant_subscription_addons_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'company_subscriptions', ['id']>,
        Link<'tenant_subscription_addons_tenant_subscription_id_fkey', ['tenant_subscription_id'], 'tenant_subscriptions', ['id']>,
      ]>
      tenant_subscriptions: Table<{
        admin_notes: string | null
        billing_cycle: string
        cancellation_effective_date: string | null
        cancellation_reason: string | null
        cancellation_requested_at: string | null
        created_at: string
        current_period_end: string | null
        current_period_start: string | null
        discount_amount: number | null
        discount_percent: number | null
        first_payment_date: string | null
        grace_deadline: string | null
        id: string
        kds_count: number | null
        next_billing_date: string | null
        payment_method: string | null
        plan_id: string | null
        price_override_monthly: number | null
        price_override_yearly: number | null
        status: string
        suspended_at: string | null
        tenant_id: string
        terminal_count: number | null
      }, 'tenant_id', never, [
        Link<'tenant_subscriptions_plan_id_fkey', ['plan_id'], 'subscription_plans', ['id']>,
        Link<'tenant_subscriptions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'tenant_subscriptions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      tenant_themes: Table<{
        accent_hsl: string | null
        background_hsl: string | null
        border_hsl: string | null
        card_hsl: string | null
        created_at: string
        dark_background_hsl: string | null
        dark_card_hsl: string | null
        dark_foreground_hsl: string | null
        dark_primary_hsl: string | null
        destructive_hsl: string
        font_body: string | null
        font_heading: string | null
        foreground_hsl: string | null
        id: string
        is_active: boolean
        primary_hsl: string | null
        radius: string | null
        secondary_hsl: string | null
        sidebar_hsl: string | null
        success_hsl: string | null
        tenant_id: string
        theme_name: string
        warning_hsl: string | null
      }, 'tenant_id', never, [
        Link<'tenant_themes_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'tenant_themes_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      terminal_access_logs: Table<{
        action: string
        admin_user_id: string | null
        created_at: string
        id: string
        terminal_id: string | null
      }, 'action', never, [
        Link<'terminal_access_logs_admin_user_id_fkey', ['admin_user_id'], 'profiles', ['id']>,
        Link<'terminal_access_logs_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_access_logs_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      terminal_activity_reports: Table<{
        branch_id: string
        created_at: string
        entry_count: number | null
        error_count: number | null
        first_entry_at: string | null
        id: string
        last_entry_at: string | null
        note: string | null
        payload: Json | null
        tenant_id: string
        terminal_id: string | null
        terminal_name: string | null
        uploaded_by: string | null
        uploaded_by_name: string | null
      }, 'branch_id' | 'tenant_id', never, [
        Link<'terminal_activity_reports_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_activity_reports_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'terminal_activity_reports_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'terminal_activity_reports_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_activity_reports_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
        Link<'terminal_activity_reports_uploaded_by_fkey', ['uploaded_by'], 'profiles', ['id']>,
      ]>
      terminal_floats: Table<{
        branch_id: string
        created_at: string
        id: string
        notes: string | null
        opening_float: number
        terminal_id: string | null
        trading_date: string
      }, 'branch_id' | 'trading_date', never, [
        Link<'terminal_floats_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_floats_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_floats_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      terminal_heartbeats: Table<{
        app_version: string | null
        branch_id: string | null
        created_at: string | null
        customer_id: string | null
        id: string
        is_online: boolean | null
        last_sync_at: string | null
        metrics: Json | null
        offline_alert_level: string
        offline_since: string | null
        queue_depth: number | null
        status: string | null
        terminal_id: string
        updated_at: string
      }, 'terminal_id', 'created_at', [
        Link<'terminal_heartbeats_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_heartbeats_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'terminal_heartbeats_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'terminal_heartbeats_terminal_id_fkey', ['terminal_id'], 'terminals', ['id'], true>,
        Link<'terminal_heartbeats_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id'], true>,
      ]>
      terminal_sections: Table<{
        created_at: string
        id: string
        section_id: string
        terminal_id: string
      }, 'section_id' | 'terminal_id', never, [
        Link<'terminal_sections_section_id_fkey', ['section_id'], 'floor_sections', ['id']>,
        Link<'terminal_sections_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_sections_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      terminal_settings: Table<{
        branch_id: string | null
        created_at: string
        id: string
        settings: Json
        terminal_id: string
      }, 'terminal_id', never, [
        Link<'terminal_settings_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_settings_terminal_id_fkey', ['terminal_id'], 'terminals', ['id'], true>,
        Link<'terminal_settings_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id'], true>,
      ]>
      terminal_shift_closures: Table<{
        branch_id: string
        card_counted: number
        card_expected: number
        card_variance: number
        cash_counted: number
        cash_expected: number
        cash_session_id: string | null
        cash_variance: number
        client_closure_id: string | null
        closed_at: string | null
        closed_by: string | null
        closed_by_name: string | null
        closure_status: string
        created_at: string
        day_end_id: string | null
        drawer_payouts_total: number
        excluded_at: string | null
        excluded_by: string | null
        excluded_reason: string | null
        id: string
        notes: string | null
        offline_sync_status: string | null
        offline_synced_at: string | null
        opening_float: number
        shift_label: string | null
        shift_number: number | null
        status: string
        tenant_id: string | null
        terminal_id: string | null
        terminal_label: string | null
        total_revenue: number
        trading_date: string
        transaction_count: number
      }, 'branch_id' | 'trading_date', never, [
        Link<'terminal_shift_closures_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_shift_closures_cash_session_id_fkey', ['cash_session_id'], 'cash_register_sessions', ['id']>,
        Link<'terminal_shift_closures_closed_by_fkey', ['closed_by'], 'profiles', ['id']>,
        Link<'terminal_shift_closures_day_end_id_fkey', ['day_end_id'], 'day_end_closures', ['id']>,
        Link<'terminal_shift_closures_excluded_by_fkey', ['excluded_by'], 'profiles', ['id']>,
        Link<'terminal_shift_closures_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'terminal_shift_closures_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'terminal_shift_closures_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_shift_closures_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      terminal_trusted_devices: Table<{
        branch_id: string | null
        device_id: string
        first_seen_at: string
        id: string
        ip_last: string | null
        label: string | null
        last_seen_at: string
        revoked_at: string | null
        revoked_by: string | null
        revoked_reason: string | null
        terminal_id: string | null
        user_agent: string | null
      }, 'device_id', never, [
        Link<'terminal_trusted_devices_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'terminal_trusted_devices_revoked_by_fkey', ['revoked_by'], 'profiles', ['id']>,
        Link<'terminal_trusted_devices_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'terminal_trusted_devices_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      terminals: Table<{
        branch_id: string
        catalogue_version: number | null
        created_at: string
        customer_display_code: string
        id: string
        is_active: boolean
        kind: string
        last_activity: string | null
        last_login_at: string | null
        name: string | null
        off_with_branch: boolean
        platform: string | null
        terminal_code: string
        username: string | null
      }, 'branch_id' | 'terminal_code', 'name', [
        Link<'terminals_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      trading_day_overrides: Table<{
        branch_id: string
        created_at: string
        id: string
        manager_user_id: string | null
        opened_by: string | null
        reason: string | null
        tenant_id: string | null
        terminal_id: string | null
        trading_date: string
      }, 'branch_id' | 'trading_date', never, [
        Link<'trading_day_overrides_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'trading_day_overrides_manager_user_id_fkey', ['manager_user_id'], 'profiles', ['id']>,
        Link<'trading_day_overrides_opened_by_fkey', ['opened_by'], 'profiles', ['id']>,
        Link<'trading_day_overrides_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'trading_day_overrides_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'trading_day_overrides_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'trading_day_overrides_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]>
      transfer_headers: Table<{
        branch_id: string | null
        created_at: string
        dispatched_at: string | null
        from_branch_id: string
        id: string
        notes: string | null
        received_at: string | null
        status: string
        tenant_id: string
        to_branch_id: string
        transfer_number: string | null
        updated_at: string
      }, 'from_branch_id' | 'tenant_id' | 'to_branch_id', never, [
        Link<'transfer_headers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'transfer_headers_from_branch_id_fkey', ['from_branch_id'], 'branches', ['id']>,
        Link<'transfer_headers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'transfer_headers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'transfer_headers_to_branch_id_fkey', ['to_branch_id'], 'branches', ['id']>,
      ]>
      transfer_lines: Table<{
        created_at: string
        id: string
        product_id: string
        quantity_received: number | null
        quantity_sent: number | null
        transfer_id: string
      }, 'product_id' | 'transfer_id', never, [
        Link<'transfer_lines_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'transfer_lines_transfer_id_fkey', ['transfer_id'], 'transfer_headers', ['id']>,
      ]>
      units_of_measure: Table<{
        created_at: string
        id: string
        is_active: boolean
        name: string | null
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'units_of_measure_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'units_of_measure_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      upgrade_recommendations: Table<{
        actioned_at: string | null
        created_at: string
        dismissed_at: string | null
        id: string
        reason_code: string | null
        reason_text: string | null
        recommended_plan_id: string | null
        status: string
        tenant_id: string
        urgency_score: number
      }, 'tenant_id', never, [
        Link<'upgrade_recommendations_recommended_plan_id_fkey', ['recommended_plan_id'], 'subscription_plans', ['id']>,
        Link<'upgrade_recommendations_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'upgrade_recommendations_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      user_assignments: Table<{
        branch_id: string | null
        created_at: string
        customer_id: string
        id: string
        user_id: string
      }, 'customer_id' | 'user_id', never, [
        Link<'user_assignments_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'user_assignments_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'user_assignments_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'user_assignments_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      user_mfa_settings: Table<{
        created_at: string
        enrolled_at: string | null
        id: string
        sms_mfa_enabled: boolean
        user_id: string
      }, 'user_id', never, [
        Link<'user_mfa_settings_user_id_fkey', ['user_id'], 'profiles', ['id'], true>,
      ]>
      user_permissions: Table<{
        branch_id: string | null
        created_at: string
        customer_id: string | null
        id: string
        permission: string
        user_id: string
      }, 'permission' | 'user_id', never, [
        Link<'user_permissions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'user_permissions_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'user_permissions_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'user_permissions_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      user_roles: Table<{
        created_at: string
        id: string
        role: string
        user_id: string
      }, 'role' | 'user_id', never, [
        Link<'user_roles_user_id_fkey', ['user_id'], 'profiles', ['id'], true>,
      ]>
      vat_returns: Table<{
        book_id: string
        created_at: string
        created_by: string | null
        field_1: number
        field_13: number
        field_14: number
        field_15: number
        field_1a: number
        field_2: number
        field_20: number
        field_3: number
        field_4: number
        field_5: number
        field_6: number
        id: string
        period_end: string
        period_start: string
        status: string
      }, 'book_id' | 'period_end' | 'period_start', never, [
        Link<'vat_returns_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'vat_returns_created_by_fkey', ['created_by'], 'profiles', ['id']>,
      ]>
      voids: Table<{
        approval_request_id: string | null
        approved_by: string | null
        branch_id: string | null
        created_at: string
        id: string
        reason: string | null
        sale_id: string | null
        status: string | null
        tenant_id: string
        void_type: string | null
        voided_by: string | null
      }, 'tenant_id', never, [
        Link<'voids_approval_request_id_fkey', ['approval_request_id'], 'approval_requests', ['id']>,
        Link<'voids_approved_by_fkey', ['approved_by'], 'profiles', ['id']>,
        Link<'voids_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'voids_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
        Link<'voids_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'voids_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'voids_voided_by_fkey', ['voided_by'], 'profiles', ['id']>,
      ]>
      voucher_redemptions: Table<{
        branch_id: string | null
        created_at: string
        discount_amount: number
        id: string
        patron_id: string | null
        redeemed_at: string
        redeemed_by: string | null
        refund_voucher_id: string | null
        sale_id: string | null
        tenant_id: string
        voucher_id: string | null
      }, 'tenant_id', never, [
        Link<'voucher_redemptions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'voucher_redemptions_patron_id_fkey', ['patron_id'], 'patrons', ['id']>,
        Link<'voucher_redemptions_redeemed_by_fkey', ['redeemed_by'], 'profiles', ['id']>,
        Link<'voucher_redemptions_refund_voucher_id_fkey', ['refund_voucher_id'], 'refund_vouchers', ['id']>,
        Link<'voucher_redemptions_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
        Link<'voucher_redemptions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'voucher_redemptions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'voucher_redemptions_voucher_id_fkey', ['voucher_id'], 'vouchers', ['id']>,
      ]>
      vouchers: Table<{
        code: string
        created_at: string
        created_by: string | null
        id: string
        is_active: boolean
        max_uses: number | null
        min_order_amount: number | null
        tenant_id: string
        times_used: number | null
        valid_from: string | null
        valid_until: string | null
        value: number | null
        voucher_type: string | null
      }, 'code' | 'tenant_id', never, [
        Link<'vouchers_created_by_fkey', ['created_by'], 'profiles', ['id']>,
        Link<'vouchers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'vouchers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      waiter_commissions: Table<{
        branch_id: string
        commission_amount: number
        commission_rate: number
        created_at: string
        id: string
        paid_at: string | null
        period_end: string
        period_start: string
        status: string
        tips_collected: number
        total_sales: number
        user_id: string | null
      }, 'branch_id' | 'period_end' | 'period_start', never, [
        Link<'waiter_commissions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'waiter_commissions_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      waiter_fraud_alerts: Table<{
        alert_type: string
        branch_id: string
        created_at: string
        details: Json | null
        id: string
        is_resolved: boolean
        severity: string | null
        waiter_id: string | null
      }, 'alert_type' | 'branch_id', never, [
        Link<'waiter_fraud_alerts_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'waiter_fraud_alerts_waiter_id_fkey', ['waiter_id'], 'profiles', ['id']>,
      ]>
      waiter_tips: Table<{
        branch_id: string
        created_at: string
        id: string
        is_pooled: boolean
        sale_id: string | null
        tip_amount: number
        tip_type: string | null
        waiter_id: string | null
      }, 'branch_id', never, [
        Link<'waiter_tips_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'waiter_tips_sale_id_fkey', ['sale_id'], 'sales', ['id']>,
        Link<'waiter_tips_waiter_id_fkey', ['waiter_id'], 'profiles', ['id']>,
      ]>
      webauthn_credentials: Table<{
        counter: number
        created_at: string
        credential_id: string
        device_name: string | null
        id: string
        last_used_at: string | null
        public_key: string
        user_agent: string | null
        user_id: string
      }, 'credential_id' | 'public_key' | 'user_id', never, [
        Link<'webauthn_credentials_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      woocommerce_audit_log: Table<{
        branch_id: string
        created_at: string
        error: string | null
        id: string
        latency_ms: number | null
        operation: string | null
        status_code: number | null
      }, 'branch_id', never, [
        Link<'woocommerce_audit_log_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]>
      woocommerce_order_items: Table<{
        choices: string[]
        created_at: string
        id: string
        is_charge: boolean
        line_total: number | null
        name: string | null
        order_id: string
        position: number
        product_id: string | null
        quantity: number | null
        sku: string | null
        unit_price: number | null
        wc_product_id: number | null
        wc_variation_id: number | null
      }, 'order_id', never, [
        Link<'woocommerce_order_items_order_id_fkey', ['order_id'], 'woocommerce_orders', ['id']>,
        Link<'woocommerce_order_items_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]>
      woocommerce_orders: Table<{
        branch_id: string
        cancel_reason: string | null
        cancelled_at: string | null
        cancelled_here: boolean
        completed_at: string | null
        created_at: string
        currency: string | null
        customer_email: string | null
        customer_name: string | null
        customer_note: string | null
        customer_phone: string | null
        due_since: string | null
        fulfilment_type: string | null
        id: string
        kitchen_cancel_claimed_at: string | null
        kitchen_cancel_printed_at: string | null
        kitchen_claimed_at: string | null
        kitchen_failed: boolean
        kitchen_printed_at: string | null
        kitchen_slips: number | null
        loaded_at: string | null
        loaded_terminal_id: string | null
        modified_at: string | null
        paid_online: boolean
        payment_method: string | null
        ready_at: string | null
        received_at: string
        signed_by_name: string | null
        state: string
        store_id: string | null
        store_url: string | null
        tillora_sale_id: string | null
        total: number | null
        wc_order_id: number | null
        wc_order_number: string | null
        wc_status: string | null
      }, 'branch_id', never, [
        Link<'woocommerce_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'woocommerce_orders_loaded_terminal_id_fkey', ['loaded_terminal_id'], 'terminals', ['id']>,
        Link<'woocommerce_orders_loaded_terminal_id_fkey', ['loaded_terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
        Link<'woocommerce_orders_store_id_fkey', ['store_id'], 'woocommerce_stores', ['id']>,
        Link<'woocommerce_orders_tillora_sale_id_fkey', ['tillora_sale_id'], 'sales', ['id']>,
      ]>
      woocommerce_product_links: Table<{
        branch_id: string
        created_at: string
        id: string
        last_pushed_at: string | null
        product_id: string
        published: boolean | null
        store_id: string
        sync_state: string | null
        tenant_id: string
        wc_parent_id: number | null
        wc_product_id: number | null
        wc_sku: string | null
      }, 'branch_id' | 'product_id' | 'store_id' | 'tenant_id', never, [
        Link<'woocommerce_product_links_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'woocommerce_product_links_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'woocommerce_product_links_store_id_fkey', ['store_id'], 'woocommerce_stores', ['id']>,
        Link<'woocommerce_product_links_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'woocommerce_product_links_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      woocommerce_stores: Table<{
        active: boolean
        adds_vat: boolean | null
        auto_print_kitchen: boolean
        branch_id: string
        busy_until: string | null
        catalogue_version: number
        created_at: string
        goods_told_at: string | null
        id: string
        last_error: string | null
        last_error_at: string | null
        last_ok_at: string | null
        next_ask_at: string
        orders_asked_until: string | null
        orders_since: string
        out_of_stock_behaviour: string
        payment_method_map: Json
        publish_all_products: boolean
        ready_status_slug: string
        reservation_ttl_minutes: number
        reserve_stock_on_order: boolean
        status: string
        store_url: string | null
        supports_delivery: boolean
        sync_interval_minutes: number
        webhook_secret: string | null
        webhooks_registered_at: string | null
      }, 'branch_id', never, [
        Link<'woocommerce_stores_branch_id_fkey', ['branch_id'], 'branches', ['id'], true>,
      ]>
      woocommerce_sync_jobs: Table<{
        attempts: number
        created_at: string
        id: string
        kind: string | null
        last_error: string | null
        next_run_at: string | null
        payload: Json
        state: string
        store_id: string
        subject: string | null
        updated_at: string
      }, 'store_id', never, [
        Link<'woocommerce_sync_jobs_store_id_fkey', ['store_id'], 'woocommerce_stores', ['id']>,
      ]>
      woocommerce_webhook_events: Table<{
        attempts: number
        created_at: string
        id: string
        last_error: string | null
        next_run_at: string
        payload: Json
        state: string
        store_id: string
        topic: string | null
      }, 'payload' | 'store_id', never, [
        Link<'woocommerce_webhook_events_store_id_fkey', ['store_id'], 'woocommerce_stores', ['id']>,
      ]>
      yoco_config: Table<{
        created_at: string
        id: string
        is_active: boolean
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'yoco_config_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'yoco_config_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      zapper_config: Table<{
        created_at: string
        id: string
        is_active: boolean
        tenant_id: string
      }, 'tenant_id', never, [
        Link<'zapper_config_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'zapper_config_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]>
      zippie_help_logs: Table<{
        answer: string | null
        branch_id: string | null
        created_at: string
        customer_id: string | null
        id: string
        page_context: string | null
        question: string | null
        user_id: string | null
      }, never, never, [
        Link<'zippie_help_logs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'zippie_help_logs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'zippie_help_logs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'zippie_help_logs_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
      zippie_help_sessions: Table<{
        branch_id: string | null
        created_at: string
        customer_id: string | null
        id: string
        messages: Json
        portal_type: string | null
        rating: number | null
        support_ticket_id: string | null
        user_id: string
      }, 'user_id', never, [
        Link<'zippie_help_sessions_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'zippie_help_sessions_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'zippie_help_sessions_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'zippie_help_sessions_support_ticket_id_fkey', ['support_ticket_id'], 'support_tickets', ['id']>,
        Link<'zippie_help_sessions_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]>
    }
    Views: {
      admin_actions: {
      Row: {
        action_type: string | null
        actor: string | null
        branch_id: string | null
        branch_name: string | null
        created_at: string | null
        customer_id: string | null
        details: string | null
        id: string | null
        record_id: string | null
        table_name: string | null
      }
      Relationships: [
        Link<'audit_logs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]
      }
      attendance_records: {
      Row: {
        branch_id: string
        clock_out: string | null
        id: string
        notes: string | null
      }
      Relationships: [
        Link<'staff_attendance_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]
      }
      audit_trail: {
      Row: {
        action_type: string | null
        branch_id: string | null
        created_at: string | null
        customer_id: string | null
        id: string | null
        person: string | null
        record_id: string | null
        table_name: string | null
      }
      Relationships: [
        Link<'audit_logs_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]
      }
      billed_companies: {
      Row: {
        bank_account_holder: string | null
        bank_account_number: string | null
        bank_account_type: string | null
        bank_branch_code: string | null
        bank_name: string | null
        billing_address: string | null
        billing_contact_name: string | null
        billing_email: string | null
        billing_phone: string | null
        client: string | null
        debit_order_active: boolean
        debit_order_day: number | null
        debtor_code: string
        id: string
        mailed_to: string | null
        notes: string | null
        payment_method: string | null
        send_proforma: boolean
        send_tax_invoice: boolean
        vat_number: string | null
      }
      Relationships: []
      }
      branch_places: {
      Row: {
        code: string | null
        contact: string | null
        created_at: string | null
        customer_id: string | null
        customer_name: string | null
        deleting_since: string | null
        id: string | null
        is_active: boolean | null
        is_demo: boolean | null
        name: string | null
        terminal_count: number | null
      }
      Relationships: []
      }
      client_agreements: {
      Row: {
        amount: number | null
        billing_cycle: string | null
        client: string | null
        created_at: string | null
        customer_id: string | null
        id: string | null
        next_billing_date: string | null
        plan_name: string | null
        status: string | null
      }
      Relationships: [
        Link<'platform_subscriptions_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'platform_subscriptions_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]
      }
      client_cards: {
      Row: {
        address: string | null
        balance: number | null
        book_id: string | null
        branch_id: string | null
        client_code: string | null
        client_type: string | null
        created_at: string
        credit_limit: number | null
        credit_status: string | null
        customer_id: string
        display_name: string | null
        email: string | null
        first_name: string | null
        hold_reason: string | null
        id: string
        is_active: boolean
        is_on_hold: boolean
        last_name: string | null
        licences: string | null
        name: string
        notes: string | null
        payment_terms_days: number | null
        phone: string | null
        price_level_id: string | null
        registration_number: string | null
        tenant_id: string
        turnover: number | null
        vat_number: string | null
        words: string | null
      }
      Relationships: [
        Link<'fin_customers_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
        Link<'fin_customers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fin_customers_price_level_id_fkey', ['price_level_id'], 'price_levels', ['id']>,
        Link<'fin_customers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fin_customers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      clients: {
      Row: {
        address: string | null
        id: string
        name: string
        paye_reference: string | null
        uif_reference: string | null
      }
      Relationships: []
      }
      company_subscriptions: {
      Row: {
        admin_notes: string | null
        billing_cycle: string | null
        cancellation_effective_date: string | null
        cancellation_reason: string | null
        cancellation_requested_at: string | null
        client: string | null
        created_at: string | null
        current_period_end: string | null
        current_period_start: string | null
        discount_amount: number | null
        discount_percent: number | null
        first_payment_date: string | null
        grace_deadline: string | null
        id: string | null
        is_before_billing: boolean | null
        kds_count: number | null
        next_billing_date: string | null
        payment_method: string | null
        plan: string | null
        plan_id: string | null
        price_override_monthly: number | null
        price_override_yearly: number | null
        state: string | null
        status: string | null
        suspended_at: string | null
        tenant_id: string | null
        terminal_count: number | null
      }
      Relationships: [
        Link<'tenant_subscriptions_plan_id_fkey', ['plan_id'], 'subscription_plans', ['id']>,
        Link<'tenant_subscriptions_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'tenant_subscriptions_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      demo_runs: {
      Row: {
        company: string | null
        company_text: string | null
        created_at: string | null
        duration_ms: number | null
        error_message: string | null
        id: string | null
        mode: string | null
        phase: string | null
        status: string | null
      }
      Relationships: []
      }
      desktop_terminals: {
      Row: {
        branch_id: string | null
        branch_name: string | null
        customer_id: string | null
        customer_name: string | null
        id: string | null
        is_online: boolean | null
        last_seen: string | null
        terminal_code: string | null
        version: string | null
        version_order: string | null
      }
      Relationships: []
      }
      fc_register_list: {
      Row: {
        ammo_calibre: string | null
        ammo_make: string | null
        ammo_quantity: number | null
        branch_id: string
        calibre: string | null
        correction_reason: string | null
        corrections: Json | null
        created_at: string
        created_by: string | null
        direction: string | null
        entry_date: string
        entry_seq: number | null
        happened_on: string | null
        id: string
        make: string | null
        model: string | null
        page_no: number | null
        party_full_names: string | null
        party_id_number: string | null
        party_registration_no: string | null
        party_surname: string | null
        prev_hash: string | null
        recorded_by_name: string | null
        register_type: string
        row_hash: string | null
        serial_numbers: string[] | null
        signature_mode: string | null
        source_event_id: string | null
        stock_number: string | null
        supersedes_entry_id: string | null
        tenant_id: string
        words: string | null
      }
      Relationships: [
        Link<'fc_register_entries_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'fc_register_entries_supersedes_entry_id_fkey', ['supersedes_entry_id'], 'fc_register_entries', ['id']>,
        Link<'fc_register_entries_supersedes_entry_id_fkey', ['supersedes_entry_id'], 'fc_register_list', ['id']>,
        Link<'fc_register_entries_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fc_register_entries_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      finance_events: {
      Row: {
        action_type: string | null
        created_at: string | null
        customer_id: string | null
        entry_id: string | null
        id: string | null
        reference: string | null
        user_email: string | null
        user_name: string | null
      }
      Relationships: [
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'audit_logs_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]
      }
      fleet_terminals: {
      Row: {
        app_version: string | null
        branch_id: string | null
        branch_name: string | null
        customer_id: string | null
        customer_name: string | null
        health_order: number | null
        id: string | null
        is_desktop: boolean | null
        is_online: boolean | null
        last_seen: string | null
        last_sync_at: string | null
        network_latency: number | null
        offline_alert_level: string | null
        offline_since: string | null
        platform: string | null
        printer_status: string | null
        queue_depth: number | null
        refund_flow: string | null
        shell_version: string | null
        status: string | null
        sync_order: number | null
        terminal_code: string | null
        version_order: string | null
      }
      Relationships: []
      }
      goods_receipts: {
      Row: {
        branch_id: string | null
        created_at: string
        id: string
        status: string | null
      }
      Relationships: [
        Link<'grv_headers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]
      }
      goods_received_vouchers: {
      Row: {
        branch_id: string | null
        created_at: string
        grv_number: string | null
        id: string
        received_date: string | null
        status: string
        tenant_id: string
      }
      Relationships: [
        Link<'grv_headers_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'grv_headers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'grv_headers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      help_conversations: {
      Row: {
        created_at: string | null
        id: string | null
        message_count: number | null
        portal_type: string | null
        preview: string | null
        rating: number | null
        said: string | null
        support_ticket_id: string | null
        user_name: string | null
      }
      Relationships: [
        Link<'zippie_help_sessions_support_ticket_id_fkey', ['support_ticket_id'], 'support_tickets', ['id']>,
      ]
      }
      help_questions: {
      Row: {
        answer: string | null
        created_at: string | null
        id: string | null
        page_context: string | null
        question: string | null
        user_name: string | null
      }
      Relationships: []
      }
      house_accounts: {
      Row: {
        account_number: string | null
        balance: number
        closed_at: string | null
        created_at: string
        credit_limit: number
        customer_id: string
        id: string
        patron_id: string
        patron_name: string | null
        patron_phone: string
        payment_terms_days: number
        status: string
      }
      Relationships: [
        Link<'patron_accounts_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'patron_accounts_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'patron_accounts_patron_id_fkey', ['patron_id'], 'patrons', ['id'], true>,
      ]
      }
      kitchen_tickets: {
      Row: {
        branch_id: string | null
        completed_at: string | null
        created_at: string
        fired_at: string
        id: string
        station_id: string | null
        status: string
      }
      Relationships: [
        Link<'order_items_kitchen_station_id_fkey', ['station_id'], 'kitchen_stations', ['id']>,
        Link<'sales_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]
      }
      mail_log: {
      Row: {
        created_at: string | null
        details: string | null
        error_message: string | null
        id: string | null
        is_received: boolean | null
        metadata: Json | null
        person: string | null
        recipient_email: string | null
        status: string | null
        subject: string | null
        template_name: string | null
      }
      Relationships: []
      }
      manager_overrides: {
      Row: {
        amount: number | null
        approved_by: string | null
        branch_id: string | null
        created_at: string | null
        customer_id: string | null
        entity: string | null
        id: string | null
        kind: string | null
        reason: string | null
        requested_by: string | null
        status: string | null
        type: string | null
      }
      Relationships: []
      }
      online_payments: {
      Row: {
        amount: number | null
        bank_name: string | null
        client: string | null
        created_at: string | null
        id: string | null
        plan: string | null
        status: string | null
        transaction_reference: string | null
      }
      Relationships: []
      }
      open_failed_charges: {
      Row: {
        amount: number
        client: string | null
        failed_at: string
        id: string
        reason: string | null
        retry_count: number
      }
      Relationships: []
      }
      patron_app_orders: {
      Row: {
        branch_id: string
        created_at: string
        customer_id: string | null
        fulfilment_type: string | null
        id: string
        order_number: string | null
        payment_state: string | null
        promised_at: string | null
        sale_handoff_status: string | null
        state: string
        tillora_sale_id: string | null
        total: number | null
      }
      Relationships: [
        Link<'external_orders_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'external_orders_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'external_orders_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
        Link<'external_orders_tillora_sale_fk', ['tillora_sale_id'], 'sales', ['id']>,
      ]
      }
      price_changes: {
      Row: {
        changed_at: string | null
        changed_by_email: string | null
        customer_id: string | null
        field: string | null
        id: string | null
        new_value: number | null
        old_value: number | null
        product: string | null
        source: string | null
      }
      Relationships: [
        Link<'price_change_history_customer_id_fkey', ['customer_id'], 'clients', ['id']>,
        Link<'price_change_history_customer_id_fkey', ['customer_id'], 'customers', ['id']>,
      ]
      }
      product_codes: {
      Row: {
        barcode: string | null
        barcode_id: string | null
        customer_id: string | null
        product_id: string | null
      }
      Relationships: []
      }
      sale_reductions: {
      Row: {
        amount: number | null
        branch_id: string | null
        created_at: string | null
        id: string | null
        is_sandbox: boolean | null
        kind: string | null
        order_number: string | null
        reason: string | null
        sale_id: string | null
        staff: string | null
        staff_id: string | null
        total_amount: number | null
        trading_date: string | null
      }
      Relationships: []
      }
      stock_batch_list: {
      Row: {
        batch_number: string | null
        branch_id: string | null
        branch_name: string | null
        expiry_date: string | null
        id: string | null
        product_id: string | null
        product_name: string | null
        quantity_remaining: number | null
        received_at: string | null
        tenant_id: string | null
      }
      Relationships: [
        Link<'stock_batches_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_batches_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_batches_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_batches_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      stock_unit_list: {
      Row: {
        branch_id: string | null
        condition: string | null
        cost: number | null
        id: string | null
        product_id: string | null
        product_name: string | null
        product_sku: string | null
        received_at: string | null
        serial_number: string | null
        status: string | null
        tenant_id: string | null
        unit_number: string | null
      }
      Relationships: [
        Link<'stock_units_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_units_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'stock_units_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'stock_units_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      subscribers: {
      Row: {
        client: string | null
        created_at: string | null
        id: string | null
        monthly: number | null
        plan: string | null
        status: string | null
      }
      Relationships: []
      }
      subscription_papers: {
      Row: {
        amount: number | null
        client: string | null
        created_at: string | null
        discount_amount: number | null
        document_type: string | null
        due_date: string | null
        id: string | null
        invoice_number: string | null
        issued_at: string | null
        payment_link: string | null
        status: string | null
        subtotal: number | null
        tax_amount: number | null
        tenant_id: string | null
      }
      Relationships: [
        Link<'subscription_invoices_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'subscription_invoices_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      suppliers: {
      Row: {
        created_at: string
        id: string
        is_active: boolean
        name: string
        tenant_id: string | null
      }
      Relationships: [
        Link<'fin_suppliers_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'fin_suppliers_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
      ]
      }
      sync_runs: {
      Row: {
        branch_id: string | null
        branch_name: string | null
        direction: string | null
        entity: string | null
        error: string | null
        id: string | null
        row_count: number | null
        started_at: string | null
        status: string | null
        terminal_code: string | null
        terminal_id: string | null
      }
      Relationships: [
        Link<'sync_events_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'sync_events_terminal_id_fkey', ['terminal_id'], 'terminals', ['id']>,
        Link<'sync_events_terminal_id_fkey', ['terminal_id'], 'v_terminal_shift_status', ['terminal_id']>,
      ]
      }
      terminal_places: {
      Row: {
        branch_code: string | null
        branch_id: string | null
        branch_name: string | null
        customer_name: string | null
        id: string | null
        is_active: boolean | null
        is_demo: boolean | null
        kind: string | null
        last_activity: string | null
        terminal_code: string | null
        use_order: number | null
        username: string | null
      }
      Relationships: []
      }
      upsell_opportunities: {
      Row: {
        client: string | null
        created_at: string | null
        id: string | null
        monthly_price: number | null
        plan: string | null
        reason: string | null
        reason_text: string | null
        urgency_score: number | null
      }
      Relationships: []
      }
      usage_signals: {
      Row: {
        client: string | null
        id: string | null
        plan_limit_value: number | null
        recorded_at: string | null
        signal: string | null
        signal_value: number | null
        utilisation_pct: number | null
      }
      Relationships: []
      }
      v_ai_billing_itemized: {
      Row: {
        caller_ip: string | null
        feature: string | null
        feature_key: string | null
        id: string | null
        metadata: Json | null
        metadata_text: string | null
        occurred_at: string | null
        source: string | null
        status: string | null
        tenant_id: string | null
        tenant_name: string | null
        units: number | null
        user_email: string | null
        user_id: string | null
        user_name: string | null
        user_words: string | null
      }
      Relationships: [
        Link<'subscription_usage_logs_tenant_id_fkey', ['tenant_id'], 'clients', ['id']>,
        Link<'subscription_usage_logs_tenant_id_fkey', ['tenant_id'], 'customers', ['id']>,
        Link<'subscription_usage_logs_user_id_fkey', ['user_id'], 'profiles', ['id']>,
      ]
      }
      v_branch_available_stock: {
      Row: {
        available_quantity: number | null
        branch_id: string
        id: string
        product_id: string
      }
      Relationships: [
        Link<'branch_stock_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_stock_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]
      }
      v_inventory_valuation: {
      Row: {
        book_id: string | null
        branch_id: string
        branch_name: string
        id: string
        product_id: string
        product_name: string
        qty_on_hand: number
        sku: string
        unit_cost: number | null
        valuation: number | null
      }
      Relationships: [
        Link<'branch_stock_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'branch_stock_product_id_fkey', ['product_id'], 'products', ['id']>,
        Link<'branches_book_id_fkey', ['book_id'], 'accounting_books', ['id']>,
      ]
      }
      v_stock_unit_timeline: {
      Row: {
        actor_name: string | null
        event_type: string | null
        id: string | null
        new_status: string | null
        notes: string | null
        occurred_at: string | null
        previous_status: string | null
        source_number: string | null
        source_type: string | null
        unit_id: string | null
      }
      Relationships: [
        Link<'stock_unit_events_unit_id_fkey', ['unit_id'], 'stock_unit_list', ['id']>,
        Link<'stock_unit_events_unit_id_fkey', ['unit_id'], 'stock_units', ['id']>,
      ]
      }
      v_terminal_shift_status: {
      Row: {
        branch_id: string | null
        closure_status: string | null
        excluded_reason: string | null
        is_closed: boolean | null
        last_heard_at: string | null
        missing_sales: number | null
        open_since: string | null
        terminal_id: string | null
        terminal_label: string | null
        trading_date: string | null
      }
      Relationships: [
        Link<'terminals_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
      ]
      }
      wastage_logs: {
      Row: {
        branch_id: string
        created_at: string
        id: string
        product_id: string
        quantity: number | null
        reason: string | null
        recorded_by: string | null
        unit_cost: number | null
      }
      Relationships: [
        Link<'stock_adjustments_adjusted_by_fkey', ['recorded_by'], 'profiles', ['id']>,
        Link<'stock_adjustments_branch_id_fkey', ['branch_id'], 'branches', ['id']>,
        Link<'stock_adjustments_product_id_fkey', ['product_id'], 'products', ['id']>,
      ]
      }
    }
    Functions: {
      account_statement: { Args: { _account_id: string; _from?: string | null; _to?: string | null; _branch_id?: string | null; _skip?: number | null; _take?: number | null }; Returns: Json }
      add_loyalty_points: { Args: { p_patron_id: string; p_points: number; p_transaction_type: string; p_description: string; p_sale_id?: string | null; p_created_by?: string | null; p_id?: string | null }; Returns: number }
      add_scanned_modifiers: { Args: { _customer_id: string; _groups: Json; _product_ids: string[] }; Returns: Json }
      add_stock_units: { Args: { p_branch_id: string; p_product_id: string; p_units: Json; p_are_missing: boolean }; Returns: undefined }
      admin_load_patron_wallet_credit: { Args: { _customer_id: string; _profile_id: string; _amount: number; _reason: string; _idempotency_key: string; _reference?: string | null }; Returns: Json }
      administered_people: { Args: never; Returns: string[] }
      agreement_figures: { Args: never; Returns: Json }
      ai_billing_figures: { Args: never; Returns: Json }
      ai_test_figures: { Args: never; Returns: Json }
      ai_usage: { Args: { _tenant_id?: string | null }; Returns: { tenant_id: string; tenant_name: string; feature: string; calls: number; units: number; last_call: string }[] }
      ai_usage_figures: { Args: { _hours: number; _tenant?: string | null; _feature?: string | null }; Returns: Json }
      amend_day_end: { Args: { p_branch_id: string; p_trading_date: string }; Returns: undefined }
      announce_to_clients: { Args: { _id: string; _title: string; _message: string; _clients: string[] }; Returns: number }
      arrange_tiles: { Args: { _branch_id: string; _tiles: Json }; Returns: boolean }
      assign_modifier_group_bulk: { Args: { _modifier_group_id: string; _category_ids?: string[] | null; _department_group_ids?: string[] | null; _product_ids?: string[] | null; _replace?: boolean | null }; Returns: number }
      auto_fix_sales_vs_items: { Args: { p_branch_id: string; p_trading_date: string; p_preview?: boolean | null }; Returns: { sale_id: string; order_number: string; total: number; goods: number; added: number }[] }
      auto_fix_sales_vs_payments: { Args: { p_branch_id: string; p_trading_date: string; p_preview?: boolean | null }; Returns: { sale_id: string; order_number: string; payment_method: string; added: number }[] }
      backfill_invoice_numbers: { Args: { _book_id: string; _from: string; _to: string; _branch_id?: string | null }; Returns: number }
      balance_issues: { Args: { p_branch_id: string; p_trading_date: string }; Returns: { id: string; order_number: string; sold_at: string; payment_status: string; amount: number; total: number; goods: number; paid: number; posted: number; differs_in_goods: boolean; differs_in_payments: boolean; differs_in_books: boolean; is_late: boolean; voided_since: boolean; reason: string }[] }
      bank_account_figures: { Args: { _bank_account_id: string }; Returns: Json }
      bank_line_matches: { Args: { _bank_transaction_id: string }; Returns: Json }
      bi_report_alert_audit_gaps: { Args: never; Returns: number }
      bi_report_audit_gaps: { Args: { p_hours: number; p_customer_id?: string | null }; Returns: { run_id: string; recipient_email: string; message_id: string }[] }
      branch_figures: { Args: { _branch_id: string }; Returns: Json }
      branch_today: { Args: { _branch_id: string }; Returns: Json }
      cancel_pay_run: { Args: { _pay_run_id: string; _has_bank_paid: boolean }; Returns: undefined }
      cancel_stocktake: { Args: { p_stocktake_id: string; p_user_id?: string | null; p_reason?: string | null }; Returns: Json }
      cash_banking_days: { Args: { _book_id: string; _from: string; _to: string }; Returns: Json }
      cash_flow_statement: { Args: { _book_id: string; _from: string; _to: string }; Returns: Json }
      change_branch_modifiers: { Args: { _modifier_group_id: string; _items: Json; _groups: Json }; Returns: undefined }
      change_listings: { Args: { _product_id: string; _changes: Json }; Returns: number }
      change_seen_row: { Args: { _table: string; _id: string; _seen: Json; _changes: Json }; Returns: Json }
      change_unit_status: { Args: { p_unit_id: string; p_seen: string; p_status: string; p_client_id: string; p_note: string }; Returns: undefined }
      check_firearms_register: { Args: { _branch_id: string; _register_type: string }; Returns: Json }
      check_import: { Args: { _entity_type: string; _customer_id: string; _rows: Json; _branch_id?: string | null }; Returns: Json }
      check_sku_available: { Args: { _customer_id: string; _sku: string; _exclude_id?: string | null }; Returns: { available: boolean; conflict_name: string; conflict_id: string }[] }
      claim_cash_session_close_lock: { Args: { _session_id: string }; Returns: Json }
      clearing_ages: { Args: { _book_id: string }; Returns: Json }
      client_account: { Args: { p_client_id: string }; Returns: Json }
      client_activity: { Args: { p_client_id: string }; Returns: Json }
      clients_joined_within: { Args: { _days: number[] }; Returns: number[] }
      clients_wanting_news: { Args: { _clients: string[] }; Returns: number }
      cloud_usage_figures: { Args: never; Returns: Json }
      company_sales: { Args: { _customer_id: string; _from: string; _to: string; _days: number }; Returns: Json }
      confirm_subscription_payment: { Args: { p_tenant_subscription_id: string }; Returns: boolean }
      continue_import: { Args: { _batch_id: string }; Returns: Database['public']['Tables']['csv_import_batches']['Row']; SetofOptions: { from: '*'; to: 'csv_import_batches'; isOneToOne: true; isSetofReturn: false } }
      convert_quote: { Args: { _quote_id: string; _status: string; _order_id: string; _branch_id?: string | null }; Returns: string }
      correct_sale_payments: { Args: { p_sale_id: string; p_method: string }; Returns: number }
      count_coverage: { Args: { _tenant_id: string; _from: string; _to: string; _branch_id?: string | null }; Returns: { id: string; stocktake_number: string; branch_name: string; started_at: string; completed_at: string; lines: number; counted: number; counters: number }[] }
      count_replaced_modifier_links: { Args: { _modifier_group_id: string; _category_ids?: string[] | null; _department_group_ids?: string[] | null; _product_ids?: string[] | null }; Returns: number }
      create_department_group: { Args: { _tenant_id: string; _name: string; _parent_id?: string | null; _description?: string | null; _sort_order?: number | null; _button_color?: string | null; _button_icon?: string | null; _show_on_pos?: boolean | null; _id?: string | null }; Returns: string }
      create_missing_stock: { Args: { _customer_id: string; _branch_id?: string | null; _is_demo?: boolean | null }; Returns: { branch_id: string; records: number }[] }
      create_pay_run: { Args: { _id: string; _tenant_id: string; _branch_id: string; _frequency_id: string; _period_start: string; _pay_date: string; _description: string }; Returns: Json }
      create_vat_return: { Args: { _id: string; _book_id: string; _from: string; _to: string }; Returns: undefined }
      creditor_balances: { Args: { _book_id: string }; Returns: Json }
      creditor_trade: { Args: { _supplier_id: string; _book_id: string }; Returns: Json }
      day_end_status: { Args: { _days: number; _customer_id?: string | null; _branch_id?: string | null }; Returns: { branch_id: string; branch_name: string; today: string; terminals: number; is_manager: boolean; late_sales: number; days: Json }[] }
      deactivate_branch: { Args: { p_branch_id: string }; Returns: Json }
      debtor_totals: { Args: { p_book_id: string }; Returns: Json }
      demo_requests: { Args: never; Returns: { id: string; name: string; business_type: string; contact_email: string; created_at: string; is_demo: boolean; has_demo: boolean; stores: number; open_errors: number; resolved_errors: number }[] }
      demo_run_figures: { Args: never; Returns: Json }
      dispose_asset: { Args: { _asset_id: string; _amount: number; _date: string }; Returns: undefined }
      distribute_products: { Args: { _product_ids: string[]; _branch_ids: string[]; _is_available: boolean }; Returns: number }
      document_facts: { Args: { p_doc_type: string; p_document_id: string }; Returns: Json }
      email_gap_figures: { Args: never; Returns: Json }
      emp201: { Args: { _tenant_id: string; _month: string }; Returns: Json }
      error_figures: { Args: never; Returns: Json }
      exchange_places: { Args: { _table: string; _one: string; _other: string; _listed?: string[] | null }; Returns: undefined }
      fc_generate_entries_from_events: { Args: { p_tenant: string; p_branch: string; p_from: string; p_to: string }; Returns: number }
      finalise_vat_return: { Args: { _id: string }; Returns: undefined }
      firearms_open_matters: { Args: { _branch_id: string }; Returns: Json }
      fiscal_periods_with_entries: { Args: { _book_id: string }; Returns: { id: string; name: string; start_date: string; end_date: string; is_closed: boolean; entries: number }[] }
      fleet_figures: { Args: never; Returns: Json }
      fn_cash_flow_forecast: { Args: { p_book_id: string; p_weeks?: number | null }; Returns: Json }
      fn_generate_customer_statement: { Args: { p_tenant_id: string; p_debtor_id: string; p_as_of?: string | null }; Returns: string }
      fn_pl_by_dimension: { Args: { p_book_id: string; p_dim: string; p_from: string; p_to: string }; Returns: Json }
      fn_post_credit_note: { Args: { p_credit_note_id: string }; Returns: string }
      fn_run_depreciation: { Args: { p_book_id: string; p_period_end_date: string; p_user_id?: string | null }; Returns: Json }
      fn_run_due_recurring_journals: { Args: { p_book_id: string; p_user_id?: string | null }; Returns: Json }
      forensic_figures: { Args: { _book_id: string; _from: string; _to: string; _branch_id?: string | null }; Returns: Json }
      franchisee_administrators: { Args: { _franchisee_id: string }; Returns: { user_id: string; full_name: string }[] }
      generate_invoice_number: { Args: { p_branch_id: string }; Returns: string }
      generate_order_number: { Args: { branch_code: string }; Returns: string }
      generate_order_number_for_date: { Args: { branch_code: string; ymd: string }; Returns: string }
      get_ar_aging: { Args: { p_tenant_id: string; p_branch_id?: string | null; p_as_of?: string | null }; Returns: Json }
      get_barcode_coverage: { Args: { _customer_id: string; _branch_id?: string | null }; Returns: { total_products: number; covered_products: number; uncovered_products: number; coverage_pct: number }[] }
      get_inventory_analytics_tenant: { Args: { p_customer_id: string; _branch_id?: string | null }; Returns: { product_id: string; product_name: string; category: string; current_stock: number; min_quantity: number; max_quantity: number; stock_status: string; branch_count: number }[] }
      get_products_without_barcode: { Args: { _customer_id: string; _branch_id?: string | null }; Returns: { product_id: string; name: string; sku: string; category: string }[] }
      get_serial_integrity_exceptions: { Args: { p_tenant_id: string }; Returns: { unit_id: string; issue: string; serial_number: string; product_name: string; detail: string }[] }
      get_stock_item_record_card: { Args: { p_branch_id: string; p_product_id: string; p_from: string; p_to: string }; Returns: { created_at: string; movement_type: string; quantity: number; unit_cost: number; balance_after: number; reference_type: string; reference_id: string; notes: string }[] }
      get_stocktake_snapshot_drift: { Args: { p_stocktake_id: string }; Returns: { product_id: string; product_name: string; movement_type: string; quantity: number; created_at: string }[] }
      get_waiter_performance: { Args: { p_branch_id: string; p_start_date: string; p_end_date: string }; Returns: { waiter_id: string; waiter_name: string; total_sales: number; order_count: number; average_bill: number; tables_served: number; total_tips: number; void_count: number; discount_count: number; refund_count: number }[] }
      has_permission: { Args: { _user_id: string; _permission: string; _customer_id?: string | null; _branch_id?: string | null }; Returns: boolean }
      help_figures: { Args: { _days: number }; Returns: Json }
      house_account_statement: { Args: { _account_id: string; _from?: string | null; _to?: string | null }; Returns: Json }
      hr_seed_default_leave_types: { Args: { p_tenant_id: string }; Returns: undefined }
      import_bank_statement: { Args: { _bank_account_id: string; _lines: Json; _opening_balance?: number | null }; Returns: Json }
      import_menu: { Args: { _customer_id: string; _menu: Json; _branch_id?: string | null }; Returns: Json }
      insert_with_lines: { Args: { _table: string; _row: Json; _line_table: string; _lines: Json }; Returns: Json }
      inventory_value: { Args: { _book_id: string; _branch_ids?: string[] | null; _search?: string | null }; Returns: Json }
      issue_empties_voucher: { Args: { _id: string; _branch_id: string; _items: Json; _customer_name?: string | null }; Returns: Json }
      kept_books: { Args: { _customer_id?: string | null }; Returns: { id: string; customer_id: string; name: string; scope_type: string; branch_id: string; branch_name: string; stores: string[] }[] }
      late_sales_by_till: { Args: { _branch_id: string }; Returns: { queue_id: string; trading_date: string; terminal_id: string; terminal_label: string; sales: number; total: number }[] }
      ledger_audit: { Args: { _book_id: string }; Returns: Json }
      ledger_balances: { Args: { _book_id: string; _from?: string | null; _to?: string | null }; Returns: Json }
      ledger_detail: { Args: { _book_id: string; _from: string; _to: string }; Returns: Json }
      link_store: { Args: { _book_id: string; _branch_id: string }; Returns: undefined }
      list_products: { Args: { _product_ids: string[]; _branch_ids: string[] }; Returns: number }
      list_unlisted_products: { Args: { _customer_id: string }; Returns: { products: number; branches: number }[] }
      location_stock: { Args: never; Returns: { id: string; location_id: string; product_id: string; product_name: string; sku: string; qty_on_hand: number; min_level: number; par_level: number; max_level: number; stock_level: string }[] }
      lookup_waiter_by_code: { Args: { p_waiter_code: string; p_branch_id?: string | null; p_customer_id?: string | null }; Returns: { id: string; full_name: string; waiter_code: string; phone: string; phone_mfa_verified_at: string }[] }
      mark_notifications_read: { Args: { _until: string }; Returns: undefined }
      mark_subscription_invoice_paid: { Args: { p_invoice_id: string }; Returns: boolean }
      match_bank_line: { Args: { _bank_transaction_id: string; _journal_lines: string[] }; Returns: undefined }
      match_bank_lines: { Args: { _bank_account_id: string; _bank_transactions: string[] }; Returns: number }
      menu_lock: { Args: { _customer_id: string }; Returns: { control_level: string; is_head_office: boolean }[] }
      missing_serials: { Args: { _branch_id: string }; Returns: { product_id: string; product_name: string; branch_qty: number; live_units: number; missing: number; grv_line_id: string }[] }
      missing_stock: { Args: { _customer_id: string; _branch_id?: string | null; _is_demo?: boolean | null }; Returns: { branch_id: string; product_id: string }[] }
      move_store: { Args: { _branch_id: string; _franchisee_id?: string | null; _administrators?: string[] | null }; Returns: undefined }
      next_document_number: { Args: { p_tenant_id: string; p_branch_id: string; p_doc_type: string; p_prefix: string }; Returns: string }
      online_people: { Args: { _ids: string[] }; Returns: { id: string; full_name: string; email: string; customer_id: string; customer_name: string }[] }
      outstanding_on_order: { Args: never; Returns: { id: string; tenant_id: string; branch_id: string; po_number: string; order_date: string; supplier_name: string; description: string; quantity: number; quantity_received: number; outstanding: number; value: number; backorder_closed_at: string; backorder_close_reason: string }[] }
      pay_waiter_commission: { Args: { _commission_id: string; _commission_amount: number; _tips_collected: number }; Returns: undefined }
      payments_of_day: { Args: { _branch_id: string; _trading_date: string }; Returns: { method: string; amount: number }[] }
      payroll_sums: { Args: { _tenant_id: string; _from: string; _to: string }; Returns: Json }
      payslip_record: { Args: { _payslip_id: string }; Returns: Json }
      performance_figures: { Args: { _minutes: number }; Returns: Json }
      picking_slip_list: { Args: never; Returns: { id: string; tenant_id: string; branch_id: string; slip_number: string; order_number: string; client_name: string; status: string; created_at: string; picked_at: string }[] }
      platform_activity: { Args: never; Returns: Json }
      platform_counts: { Args: never; Returns: Json }
      platform_growth: { Args: never; Returns: Json }
      platform_portfolio: { Args: { _days: number }; Returns: Json }
      pos_register_drawer_payout: { Args: { p_terminal_id: string; p_branch_id: string; p_trading_date: string; p_kind: string; p_amount: number; p_reason: string; p_reference?: string | null; p_supplier_id?: string | null; p_petty_cash_account_id?: string | null; p_expense_account_id?: string | null; p_banking_destination?: string | null; p_banking_bag_number?: string | null; p_manager_approval_id?: string | null; p_client_payout_id?: string | null; p_made_at?: string | null }; Returns: Database['public']['Tables']['drawer_payouts']['Row']; SetofOptions: { from: '*'; to: 'drawer_payouts'; isOneToOne: true; isSetofReturn: false } }
      pos_tie_out: { Args: { _book_id: string; _from: string; _to: string }; Returns: Json }
      post_bank_line: { Args: { _bank_transaction_id: string; _account_id: string; _branch_id?: string | null; _fee?: number | null; _insist?: boolean | null }; Returns: Json }
      post_journal: { Args: { _book_id: string; _entry: Json; _lines: Json }; Returns: string }
      post_missing_sales: { Args: { _book_id: string; _day: string; _first_branch_id?: string | null }; Returns: Json }
      post_pay_run_to_gl: { Args: { _pay_run_id: string }; Returns: string }
      post_sale_to_gl: { Args: { _sale_id: string }; Returns: string }
      post_stocktake: { Args: { p_stocktake_id: string; p_user_id?: string | null; p_uncounted_decision?: string | null }; Returns: Json }
      post_unposted: { Args: { _book_id: string }; Returns: Json }
      posted_counts: { Args: { _tenant_id: string; _from: string; _to: string; _branch_id?: string | null }; Returns: { id: string; posted_at: string; stocktake_number: string; branch_name: string; lines: number; variance_lines: number; loss: number; gain: number; net: number }[] }
      privacy_figures: { Args: { _tenant_id?: string | null }; Returns: Json }
      product_distribution: { Args: { _customer_id: string }; Returns: Json }
      product_list: { Args: { _customer_id?: string | null; _branch_id?: string | null }; Returns: Json }
      production_totals: { Args: { _branch_id: string }; Returns: { batches: number; in_progress: number; completed: number; cost: number }[] }
      reactivate_branch: { Args: { p_branch_id: string }; Returns: Json }
      reapply_bank_rules: { Args: { _bank_account_id: string }; Returns: { pending: number; matched: number } }
      reattach_sale_items: { Args: { p_sale_id: string; p_items: Json }; Returns: number }
      rebuild_account_balances: { Args: { _book_id: string }; Returns: undefined }
      receive_stock_transfer: { Args: { _transfer_id: string }; Returns: undefined }
      receive_transfer: { Args: { _transfer_id: string; _received: Json; _missing_units?: string[] | null }; Returns: undefined }
      recipe_lines: { Args: { _customer_id: string }; Returns: Json }
      recipe_products: { Args: { _customer_id: string }; Returns: Json }
      reclassify_sale_as_hdc: { Args: { p_sale_id: string }; Returns: undefined }
      reconcile_daily_balance: { Args: { p_branch_id: string; p_trading_date: string }; Returns: { trading_date: string; branch_id: string; sales_total: number; sales_count: number; items_total: number; payments_total: number; closure_total: number; closure_count: number; has_closure: boolean; ledger_revenue: number; ledger_vat: number; next_day_total: number; missing_sales: number; unbanked: string; sales_vs_items_ok: boolean; sales_vs_payments_ok: boolean; sales_vs_closure_ok: boolean; closure_vs_ledger_ok: boolean; overall_ok: boolean; orphan_sale_ids: string[] }[] }
      reconcile_daily_balance_range: { Args: { p_branch_id: string; p_days: number }; Returns: { trading_date: string; branch_id: string; sales_total: number; sales_count: number; items_total: number; payments_total: number; closure_total: number; closure_count: number; has_closure: boolean; ledger_revenue: number; ledger_vat: number; next_day_total: number; missing_sales: number; unbanked: string; sales_vs_items_ok: boolean; sales_vs_payments_ok: boolean; sales_vs_closure_ok: boolean; closure_vs_ledger_ok: boolean; overall_ok: boolean; orphan_sale_ids: string[] }[] }
      record_account_payment: { Args: { _id: string; _account_id: string; _amount: number; _method: string; _reference?: string | null; _branch_id?: string | null }; Returns: Json }
      record_merchant_settlement: { Args: { _bank_account_id: string; _tender: string; _gross: number; _fee: number; _reference: string; _day: string; _branch_id?: string | null; _insist?: boolean | null }; Returns: Json }
      record_purchase_invoice: { Args: { _invoice: Json; _deliveries?: string[] | null; _expense_account_id?: string | null }; Returns: string }
      remove_asset: { Args: { _asset_id: string }; Returns: undefined }
      renew_customer_display_code: { Args: { _terminal_id: string }; Returns: string }
      reopen_bank_line: { Args: { _bank_transaction_id: string }; Returns: undefined }
      reopen_vat_return: { Args: { _id: string }; Returns: undefined }
      repost_missing_sales_to_gl: { Args: { _branch_id: string; _from_date: string; _to_date: string }; Returns: { sale_id: string; status: string }[] }
      reset_listing: { Args: { _product_id: string; _branch_id: string }; Returns: boolean }
      reverse_depreciation: { Args: { _run_id: string; _reason: string }; Returns: undefined }
      reverse_journal: { Args: { _entry_id: string; _reason: string }; Returns: string }
      rls_diagnose_table: { Args: { _table: string }; Returns: Json }
      roll_back_import: { Args: { _batch_id: string }; Returns: Database['public']['Tables']['csv_import_batches']['Row']; SetofOptions: { from: '*'; to: 'csv_import_batches'; isOneToOne: true; isSetofReturn: false } }
      run_recurring_journal: { Args: { _id: string; _seen: string }; Returns: string }
      run_report: { Args: { _report: string; _customer_id: string; _from: string; _to: string; _branch_id?: string | null; _options?: Json | null }; Returns: Json }
      running_day: { Args: { _branch_id: string }; Returns: string }
      sales_by_day: { Args: { _branch_ids: string[]; _from: string; _to: string; _as_closed?: boolean | null }; Returns: { branch_id: string; trading_date: string; sales_count: number; total: number; vat: number; discount: number; tips: number; card_tips: number; loyalty_earned: number; loyalty_redeemed: number; loyalty_discount: number; loyalty_sales: number; cash: number; card: number; eft: number; voucher: number; account: number; wallet: number; other: number; cash_count: number; card_count: number; wallet_count: number; other_count: number; orders: number }[] }
      sales_order_list: { Args: never; Returns: { id: string; tenant_id: string; branch_id: string; order_number: string; client_id: string; client_name: string; client_email: string; status: string; order_date: string; required_date: string; total_incl: number; created_at: string }[] }
      sales_without_items: { Args: { p_branch_id: string }; Returns: { id: string; order_number: string; total_amount: number; payment_method: string; created_at: string; is_historical_capture: boolean; client_sale_id: string; terminal_id: string; is_adjusted: boolean }[] }
      save_branch_online_ordering: { Args: { p_branch_id: string; p_settings: Json; p_hours: Json; p_blocks: Json }; Returns: undefined }
      save_budgets: { Args: { _book_id: string; _fiscal_period_id: string; _amounts: Json }; Returns: undefined }
      save_checklist: { Args: { _branch_id: string; _shift_type: string; _checklist_date: string; _items: Json; _changed: number[] }; Returns: Database['public']['Tables']['shift_checklists']['Row']; SetofOptions: { from: '*'; to: 'shift_checklists'; isOneToOne: true; isSetofReturn: false } }
      save_emp201: { Args: { _tenant_id: string; _month: string }; Returns: Json }
      security_figures: { Args: never; Returns: Json }
      seed_default_coa: { Args: { _book_id: string }; Returns: undefined }
      seed_payroll_defaults: { Args: { _tenant_id: string }; Returns: undefined }
      settle_expense_claim: { Args: { _claim_id: string; _status: string; _reason?: string | null }; Returns: undefined }
      sold_by_department: { Args: { _branch_id: string }; Returns: { department_id: string; products: number }[] }
      stock_history: { Args: { _product_id: string; _branch_id?: string | null }; Returns: { id: string; created_at: string; branch_name: string; movement_type: string; quantity: number; balance_after: number; unit_cost: number; document_type: string; document_id: string; document_number: string; notes: string; user_name: string; is_sandbox: boolean }[] }
      stock_levels: { Args: { _customer_id?: string | null; _branch_id?: string | null; _is_whole?: boolean | null }; Returns: Json }
      stock_list: { Args: never; Returns: { id: string; customer_id: string; branch_id: string; is_demo: boolean; branch_name: string; branch_code: string; product_id: string; product_name: string; sku: string; department_id: string; quantity: number; min_quantity: number; max_quantity: number; last_restocked_at: string; stock_level: string }[] }
      stock_losses: { Args: { _tenant_id: string; _from: string; _to: string; _branch_id?: string | null }; Returns: { product_id: string; product_name: string; sku: string; occurrences: number; shortage: number; loss: number }[] }
      stores_without_combos: { Args: { _tenant_id: string }; Returns: { combo_id: string; stores: string[] }[] }
      subscription_bill: { Args: { p_tenant_subscription_id: string }; Returns: Json }
      subscription_health: { Args: never; Returns: Json }
      support_devices: { Args: { _keys: string[] }; Returns: { device_key: string; device_type: string; label: string; customer_name: string; branch_name: string }[] }
      uninvoiced_deliveries: { Args: { _supplier_id: string; _book_id?: string | null }; Returns: { id: string; grv_number: string; reference: string; received_at: string; amount: number }[] }
      unlisted_products: { Args: { _customer_id: string }; Returns: { product_id: string; name: string }[] }
      unmatched_bank_lines: { Args: { _book_id: string; _from: string; _to: string }; Returns: Json }
      vat_outside_returns: { Args: { _book_id: string; _from: string; _to: string }; Returns: { id: string; entry_id: string; entry_number: string; entry_date: string; description: string; account_id: string; account: string; amount: number }[] }
      vat_return_figures: { Args: { _book_id: string; _from: string; _to: string }; Returns: { field_1: number; field_1a: number; field_2: number; field_3: number; field_5: number; field_6: number; field_13: number; field_14: number; field_15: number; field_20: number }[] }
      visit_figures: { Args: { _days: number }; Returns: Json }
      web_shop_day: { Args: { _branch_id: string }; Returns: Json }
      web_shop_queue: { Args: { _store_id: string }; Returns: Json }
    }
    Enums: { [_ in never]: never }
    CompositeTypes: { [_ in never]: never }
  }
}

type Schema = Database['public']
export type Tables<Name extends keyof (Schema['Tables'] & Schema['Views'])> =
  (Schema['Tables'] & Schema['Views'])[Name]['Row']
export type TablesInsert<Name extends keyof Schema['Tables']> = Schema['Tables'][Name]['Insert']
export type TablesUpdate<Name extends keyof Schema['Tables']> = Schema['Tables'][Name]['Update']

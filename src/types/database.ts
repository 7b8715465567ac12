// Made by "npm run types" from supabase/migrations: do not edit.
export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

export type Database = {
  public: {
    Tables: {
      app_broadcast_notifications: {
        Row: {
          id: string
          title: string | null
          message: string | null
          category: string | null
          target_app: string
          target_user_id: string | null
          is_active: boolean
          starts_at: string
          expires_at: string | null
          created_at: string
        }
        Insert: {
          id?: string
          title?: string | null
          message?: string | null
          category?: string | null
          target_app?: string
          target_user_id?: string | null
          is_active?: boolean
          starts_at?: string
          expires_at?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          title?: string | null
          message?: string | null
          category?: string | null
          target_app?: string
          target_user_id?: string | null
          is_active?: boolean
          starts_at?: string
          expires_at?: string | null
          created_at?: string
        }
        Relationships: []
      }
      clock_event_sync_receipts: {
        Row: {
          event_id: string
          business_owner_id: string
          clock_session_id: string | null
          team_member_id: string | null
          location_id: string | null
          action: string | null
          event_time: string | null
          notes: string | null
          conflict_status: string | null
          status: string
          created_at: string
        }
        Insert: {
          event_id: string
          business_owner_id?: string
          clock_session_id?: string | null
          team_member_id?: string | null
          location_id?: string | null
          action?: string | null
          event_time?: string | null
          notes?: string | null
          conflict_status?: string | null
          status?: string
          created_at?: string
        }
        Update: {
          event_id?: string
          business_owner_id?: string
          clock_session_id?: string | null
          team_member_id?: string | null
          location_id?: string | null
          action?: string | null
          event_time?: string | null
          notes?: string | null
          conflict_status?: string | null
          status?: string
          created_at?: string
        }
        Relationships: []
      }
      clock_sessions: {
        Row: {
          id: string
          business_owner_id: string
          team_member_id: string | null
          clock_in_time: string
          clock_out_time: string | null
          total_hours: number | null
          location_id: string | null
          notes: string | null
          is_active: boolean
          created_at: string
          updated_at: string
          seen_at: string[]
          ends_work: boolean
        }
        Insert: {
          id?: string
          business_owner_id?: string
          team_member_id?: string | null
          clock_in_time: string
          clock_out_time?: string | null
          total_hours?: number | null
          location_id?: string | null
          notes?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
          seen_at?: string[]
          ends_work?: boolean
        }
        Update: {
          id?: string
          business_owner_id?: string
          team_member_id?: string | null
          clock_in_time?: string
          clock_out_time?: string | null
          total_hours?: number | null
          location_id?: string | null
          notes?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
          seen_at?: string[]
          ends_work?: boolean
        }
        Relationships: [
          {"foreignKeyName":"clock_sessions_team_member_id_fkey","referencedRelation":"team_members","columns":["team_member_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      customer_group_members: {
        Row: {
          id: string
          customer_id: string
          group_id: string
          created_at: string
        }
        Insert: {
          id?: string
          customer_id: string
          group_id: string
          created_at?: string
        }
        Update: {
          id?: string
          customer_id?: string
          group_id?: string
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"customer_group_members_customer_id_fkey","referencedRelation":"customers","columns":["customer_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"customer_group_members_group_id_fkey","referencedRelation":"customer_groups","columns":["group_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      customer_groups: {
        Row: {
          id: string
          user_id: string
          name: string
          description: string | null
          created_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          name: string
          description?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          name?: string
          description?: string | null
          created_at?: string
        }
        Relationships: []
      }
      customer_loyalty_wallets: {
        Row: {
          id: string
          customer_id: string
          program_id: string | null
          location_id: string | null
          user_id: string
          points_balance: number
          lifetime_earned: number
          lifetime_redeemed: number
          current_tier_id: string | null
          last_accrued_at: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          customer_id: string
          program_id?: string | null
          location_id?: string | null
          user_id?: string
          points_balance?: number
          lifetime_earned?: number
          lifetime_redeemed?: number
          current_tier_id?: string | null
          last_accrued_at?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          customer_id?: string
          program_id?: string | null
          location_id?: string | null
          user_id?: string
          points_balance?: number
          lifetime_earned?: number
          lifetime_redeemed?: number
          current_tier_id?: string | null
          last_accrued_at?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"customer_loyalty_wallets_current_tier_id_fkey","referencedRelation":"loyalty_tiers","columns":["current_tier_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"customer_loyalty_wallets_customer_id_fkey","referencedRelation":"customers","columns":["customer_id"],"referencedColumns":["id"],"isOneToOne":true},
        ]
      }
      customer_transactions: {
        Row: {
          id: string
          user_id: string
          customer_id: string
          amount: number | null
          notes: string | null
          transaction_date: string
        }
        Insert: {
          id?: string
          user_id?: string
          customer_id: string
          amount?: number | null
          notes?: string | null
          transaction_date?: string
        }
        Update: {
          id?: string
          user_id?: string
          customer_id?: string
          amount?: number | null
          notes?: string | null
          transaction_date?: string
        }
        Relationships: [
          {"foreignKeyName":"customer_transactions_customer_id_fkey","referencedRelation":"customers","columns":["customer_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      customers: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          first_name: string
          last_name: string | null
          email: string | null
          phone_number: string | null
          company: string | null
          reference_id: string | null
          address_line1: string | null
          address_line2: string | null
          city: string | null
          region: string | null
          postal_code: string | null
          country: string | null
          groups: string | null
          notes: string | null
          birthday: string | null
          subscribe_to_marketing: boolean
          appointment_notifications: string | null
          last_visited: string | null
          total_spent: number
          total_visits: number
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          first_name: string
          last_name?: string | null
          email?: string | null
          phone_number?: string | null
          company?: string | null
          reference_id?: string | null
          address_line1?: string | null
          address_line2?: string | null
          city?: string | null
          region?: string | null
          postal_code?: string | null
          country?: string | null
          groups?: string | null
          notes?: string | null
          birthday?: string | null
          subscribe_to_marketing?: boolean
          appointment_notifications?: string | null
          last_visited?: string | null
          total_spent?: number
          total_visits?: number
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          first_name?: string
          last_name?: string | null
          email?: string | null
          phone_number?: string | null
          company?: string | null
          reference_id?: string | null
          address_line1?: string | null
          address_line2?: string | null
          city?: string | null
          region?: string | null
          postal_code?: string | null
          country?: string | null
          groups?: string | null
          notes?: string | null
          birthday?: string | null
          subscribe_to_marketing?: boolean
          appointment_notifications?: string | null
          last_visited?: string | null
          total_spent?: number
          total_visits?: number
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      email_log: {
        Row: {
          id: string
          user_id: string
          recipient: string
          created_at: string
        }
        Insert: {
          id?: string
          user_id: string
          recipient: string
          created_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          recipient?: string
          created_at?: string
        }
        Relationships: []
      }
      inventory_movements: {
        Row: {
          id: string
          variation_id: string
          item_id: string | null
          quantity_delta: number
          movement_type: string
          reference_type: string | null
          reference_id: string | null
          location_id: string | null
          user_id: string
          actor_type: string
          actor_team_member_id: string | null
          allow_negative: boolean
          notes: string | null
          created_at: string
          counted: number | null
        }
        Insert: {
          id?: string
          variation_id: string
          item_id?: string | null
          quantity_delta: number
          movement_type: string
          reference_type?: string | null
          reference_id?: string | null
          location_id?: string | null
          user_id?: string
          actor_type?: string
          actor_team_member_id?: string | null
          allow_negative?: boolean
          notes?: string | null
          created_at?: string
          counted?: number | null
        }
        Update: {
          id?: string
          variation_id?: string
          item_id?: string | null
          quantity_delta?: number
          movement_type?: string
          reference_type?: string | null
          reference_id?: string | null
          location_id?: string | null
          user_id?: string
          actor_type?: string
          actor_team_member_id?: string | null
          allow_negative?: boolean
          notes?: string | null
          created_at?: string
          counted?: number | null
        }
        Relationships: []
      }
      invoice_items: {
        Row: {
          id: string
          invoice_id: string
          name: string | null
          quantity: number
          total_price: number
        }
        Insert: {
          id?: string
          invoice_id: string
          name?: string | null
          quantity?: number
          total_price?: number
        }
        Update: {
          id?: string
          invoice_id?: string
          name?: string | null
          quantity?: number
          total_price?: number
        }
        Relationships: [
          {"foreignKeyName":"invoice_items_invoice_id_fkey","referencedRelation":"invoices","columns":["invoice_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      invoice_payments: {
        Row: {
          id: string
          invoice_id: string
          amount: number
          payment_method: string | null
          payment_date: string | null
          created_at: string
        }
        Insert: {
          id?: string
          invoice_id: string
          amount?: number
          payment_method?: string | null
          payment_date?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          invoice_id?: string
          amount?: number
          payment_method?: string | null
          payment_date?: string | null
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"invoice_payments_invoice_id_fkey","referencedRelation":"invoices","columns":["invoice_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      invoices: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          total_amount: number | null
          discount_amount: number | null
          tax_amount: number | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          total_amount?: number | null
          discount_amount?: number | null
          tax_amount?: number | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          total_amount?: number | null
          discount_amount?: number | null
          tax_amount?: number | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      job_roles: {
        Row: {
          id: string
          business_owner_id: string
          is_system: boolean
          name: string
          description: string | null
          permissions: Json
          level: number
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          business_owner_id?: string
          is_system?: boolean
          name: string
          description?: string | null
          permissions?: Json
          level?: number
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          business_owner_id?: string
          is_system?: boolean
          name?: string
          description?: string | null
          permissions?: Json
          level?: number
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      kds_push_tokens: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          token: string
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          token: string
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          token?: string
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      line_trails: {
        Row: {
          line_id: string
          next_id: string
          is_apart: boolean
          user_id: string
          created_at: string
        }
        Insert: {
          line_id: string
          next_id: string
          is_apart: boolean
          user_id?: string
          created_at?: string
        }
        Update: {
          line_id?: string
          next_id?: string
          is_apart?: boolean
          user_id?: string
          created_at?: string
        }
        Relationships: []
      }
      location_pos_policies: {
        Row: {
          location_id: string
          version: number
          enabled: boolean
          idle_lock_seconds: number
          full_offline_hours: number
          restricted_offline_hours: number
          allow_restricted_cash: boolean
          allow_restricted_offline_card: boolean
          allow_full_offline_refunds: boolean
          max_offline_transaction_amount: number | null
          max_pending_offline_transactions: number | null
          updated_by: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          location_id: string
          version?: number
          enabled?: boolean
          idle_lock_seconds?: number
          full_offline_hours?: number
          restricted_offline_hours?: number
          allow_restricted_cash?: boolean
          allow_restricted_offline_card?: boolean
          allow_full_offline_refunds?: boolean
          max_offline_transaction_amount?: number | null
          max_pending_offline_transactions?: number | null
          updated_by?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          location_id?: string
          version?: number
          enabled?: boolean
          idle_lock_seconds?: number
          full_offline_hours?: number
          restricted_offline_hours?: number
          allow_restricted_cash?: boolean
          allow_restricted_offline_card?: boolean
          allow_full_offline_refunds?: boolean
          max_offline_transaction_amount?: number | null
          max_pending_offline_transactions?: number | null
          updated_by?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"location_pos_policies_location_id_fkey","referencedRelation":"pos_locations","columns":["location_id"],"referencedColumns":["id"],"isOneToOne":true},
        ]
      }
      location_ticket_action_policies: {
        Row: {
          location_id: string
          version: number
          require_bill_reprint_override: boolean
          require_ticket_print_override: boolean
          require_add_items_override: boolean
          updated_at: string
        }
        Insert: {
          location_id: string
          version?: number
          require_bill_reprint_override?: boolean
          require_ticket_print_override?: boolean
          require_add_items_override?: boolean
          updated_at?: string
        }
        Update: {
          location_id?: string
          version?: number
          require_bill_reprint_override?: boolean
          require_ticket_print_override?: boolean
          require_add_items_override?: boolean
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"location_ticket_action_policies_location_id_fkey","referencedRelation":"pos_locations","columns":["location_id"],"referencedColumns":["id"],"isOneToOne":true},
        ]
      }
      loyalty_programs: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string | null
          rounding_mode: string | null
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string | null
          rounding_mode?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string | null
          rounding_mode?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      loyalty_promotion_categories: {
        Row: {
          id: string
          promotion_id: string
          category_id: string
        }
        Insert: {
          id?: string
          promotion_id: string
          category_id: string
        }
        Update: {
          id?: string
          promotion_id?: string
          category_id?: string
        }
        Relationships: [
          {"foreignKeyName":"loyalty_promotion_categories_promotion_id_fkey","referencedRelation":"loyalty_promotions","columns":["promotion_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_promotion_items: {
        Row: {
          id: string
          promotion_id: string
          item_id: string
        }
        Insert: {
          id?: string
          promotion_id: string
          item_id: string
        }
        Update: {
          id?: string
          promotion_id?: string
          item_id?: string
        }
        Relationships: [
          {"foreignKeyName":"loyalty_promotion_items_promotion_id_fkey","referencedRelation":"loyalty_promotions","columns":["promotion_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_promotion_locations: {
        Row: {
          id: string
          promotion_id: string
          location_id: string
        }
        Insert: {
          id?: string
          promotion_id: string
          location_id: string
        }
        Update: {
          id?: string
          promotion_id?: string
          location_id?: string
        }
        Relationships: [
          {"foreignKeyName":"loyalty_promotion_locations_promotion_id_fkey","referencedRelation":"loyalty_promotions","columns":["promotion_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_promotions: {
        Row: {
          id: string
          program_id: string
          is_active: boolean
          promotion_type: string
          multiplier_value: number | null
          bonus_points: number | null
          minimum_spend: number | null
          eligibility_type: string
          starts_at: string | null
          ends_at: string | null
        }
        Insert: {
          id?: string
          program_id: string
          is_active?: boolean
          promotion_type: string
          multiplier_value?: number | null
          bonus_points?: number | null
          minimum_spend?: number | null
          eligibility_type?: string
          starts_at?: string | null
          ends_at?: string | null
        }
        Update: {
          id?: string
          program_id?: string
          is_active?: boolean
          promotion_type?: string
          multiplier_value?: number | null
          bonus_points?: number | null
          minimum_spend?: number | null
          eligibility_type?: string
          starts_at?: string | null
          ends_at?: string | null
        }
        Relationships: [
          {"foreignKeyName":"loyalty_promotions_program_id_fkey","referencedRelation":"loyalty_programs","columns":["program_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_rules: {
        Row: {
          id: string
          program_id: string
          is_active: boolean
          priority: number
          rule_type: string
          points_value: number
          spend_amount: number | null
          min_quantity: number | null
          item_id: string | null
          category_id: string | null
        }
        Insert: {
          id?: string
          program_id: string
          is_active?: boolean
          priority?: number
          rule_type: string
          points_value?: number
          spend_amount?: number | null
          min_quantity?: number | null
          item_id?: string | null
          category_id?: string | null
        }
        Update: {
          id?: string
          program_id?: string
          is_active?: boolean
          priority?: number
          rule_type?: string
          points_value?: number
          spend_amount?: number | null
          min_quantity?: number | null
          item_id?: string | null
          category_id?: string | null
        }
        Relationships: [
          {"foreignKeyName":"loyalty_rules_program_id_fkey","referencedRelation":"loyalty_programs","columns":["program_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_tiers: {
        Row: {
          id: string
          program_id: string
          name: string
        }
        Insert: {
          id?: string
          program_id: string
          name: string
        }
        Update: {
          id?: string
          program_id?: string
          name?: string
        }
        Relationships: [
          {"foreignKeyName":"loyalty_tiers_program_id_fkey","referencedRelation":"loyalty_programs","columns":["program_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      loyalty_transactions: {
        Row: {
          id: string
          wallet_id: string
          customer_id: string | null
          program_id: string | null
          location_id: string | null
          user_id: string
          payment_id: number | null
          transaction_type: string
          points_amount: number
          balance_after: number | null
          reason: string | null
          reference_type: string | null
          reference_id: string | null
          idempotency_key: string | null
          rule_snapshot: Json | null
          created_at: string
        }
        Insert: {
          id?: string
          wallet_id: string
          customer_id?: string | null
          program_id?: string | null
          location_id?: string | null
          user_id?: string
          payment_id?: number | null
          transaction_type: string
          points_amount: number
          balance_after?: number | null
          reason?: string | null
          reference_type?: string | null
          reference_id?: string | null
          idempotency_key?: string | null
          rule_snapshot?: Json | null
          created_at?: string
        }
        Update: {
          id?: string
          wallet_id?: string
          customer_id?: string | null
          program_id?: string | null
          location_id?: string | null
          user_id?: string
          payment_id?: number | null
          transaction_type?: string
          points_amount?: number
          balance_after?: number | null
          reason?: string | null
          reference_type?: string | null
          reference_id?: string | null
          idempotency_key?: string | null
          rule_snapshot?: Json | null
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"loyalty_transactions_wallet_id_fkey","referencedRelation":"customer_loyalty_wallets","columns":["wallet_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      menu_order_inquiries: {
        Row: {
          id: string
          business_owner_id: string
          location_id: string | null
          menu_slug: string | null
          customer_name: string | null
          customer_email: string | null
          customer_phone: string | null
          customer_notes: string | null
          delivery_address: string | null
          delivery_notes: string | null
          source_host: string | null
          source_path: string | null
          order_type: string
          line_items: Json
          subtotal_amount: number
          total_amount: number
          currency_code: string | null
          status: string
          acknowledged_at: string | null
          fulfilled_at: string | null
          cancelled_at: string | null
          created_at: string
          updated_at: string
          sold_at: string[]
          changed_in: string | null
        }
        Insert: {
          id?: string
          business_owner_id: string
          location_id?: string | null
          menu_slug?: string | null
          customer_name?: string | null
          customer_email?: string | null
          customer_phone?: string | null
          customer_notes?: string | null
          delivery_address?: string | null
          delivery_notes?: string | null
          source_host?: string | null
          source_path?: string | null
          order_type?: string
          line_items?: Json
          subtotal_amount?: number
          total_amount?: number
          currency_code?: string | null
          status?: string
          acknowledged_at?: string | null
          fulfilled_at?: string | null
          cancelled_at?: string | null
          created_at?: string
          updated_at?: string
          sold_at?: string[]
          changed_in?: string | null
        }
        Update: {
          id?: string
          business_owner_id?: string
          location_id?: string | null
          menu_slug?: string | null
          customer_name?: string | null
          customer_email?: string | null
          customer_phone?: string | null
          customer_notes?: string | null
          delivery_address?: string | null
          delivery_notes?: string | null
          source_host?: string | null
          source_path?: string | null
          order_type?: string
          line_items?: Json
          subtotal_amount?: number
          total_amount?: number
          currency_code?: string | null
          status?: string
          acknowledged_at?: string | null
          fulfilled_at?: string | null
          cancelled_at?: string | null
          created_at?: string
          updated_at?: string
          sold_at?: string[]
          changed_in?: string | null
        }
        Relationships: []
      }
      menu_order_payments: {
        Row: {
          id: string
          inquiry_id: string
          payment_method: string | null
          status: string | null
          reference: string | null
          provider: string | null
          amount: number
          paid_at: string | null
          created_at: string
        }
        Insert: {
          id?: string
          inquiry_id: string
          payment_method?: string | null
          status?: string | null
          reference?: string | null
          provider?: string | null
          amount?: number
          paid_at?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          inquiry_id?: string
          payment_method?: string | null
          status?: string | null
          reference?: string | null
          provider?: string | null
          amount?: number
          paid_at?: string | null
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"menu_order_payments_inquiry_id_fkey","referencedRelation":"menu_order_inquiries","columns":["inquiry_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      payment_callbacks: {
        Row: {
          id: string
          user_id: string | null
          payment_id: number | null
          reference: string | null
          order_id: string | null
          response_code: string | null
          response_desc: string | null
          source: string | null
          payload: Json | null
          created_at: string
        }
        Insert: {
          id?: string
          user_id?: string | null
          payment_id?: number | null
          reference?: string | null
          order_id?: string | null
          response_code?: string | null
          response_desc?: string | null
          source?: string | null
          payload?: Json | null
          created_at?: string
        }
        Update: {
          id?: string
          user_id?: string | null
          payment_id?: number | null
          reference?: string | null
          order_id?: string | null
          response_code?: string | null
          response_desc?: string | null
          source?: string | null
          payload?: Json | null
          created_at?: string
        }
        Relationships: []
      }
      payment_items: {
        Row: {
          id: string
          payment_id: number
          variation_id: string | null
          item_id: string | null
          quantity: number
          price_per_unit: number
          total_price: number
          discount_amount: number
          tax_amount: number
          tax_details: string | null
          modifiers: Json
          user_id: string
          location_id: string | null
          created_at: string
          notes: string | null
          discount_id: string | null
        }
        Insert: {
          id?: string
          payment_id: number
          variation_id?: string | null
          item_id?: string | null
          quantity?: number
          price_per_unit?: number
          total_price?: number
          discount_amount?: number
          tax_amount?: number
          tax_details?: string | null
          modifiers?: Json
          user_id?: string
          location_id?: string | null
          created_at?: string
          notes?: string | null
          discount_id?: string | null
        }
        Update: {
          id?: string
          payment_id?: number
          variation_id?: string | null
          item_id?: string | null
          quantity?: number
          price_per_unit?: number
          total_price?: number
          discount_amount?: number
          tax_amount?: number
          tax_details?: string | null
          modifiers?: Json
          user_id?: string
          location_id?: string | null
          created_at?: string
          notes?: string | null
          discount_id?: string | null
        }
        Relationships: [
          {"foreignKeyName":"payment_items_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"payment_items_payment_id_fkey","referencedRelation":"payments","columns":["payment_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"payment_items_variation_id_fkey","referencedRelation":"pos_variations","columns":["variation_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      payment_parts: {
        Row: {
          id: string
          payment_id: number
          part_index: number
          payment_method: string | null
          network_name: string | null
          provider_id: number | null
          amount: number
          reference: string | null
          user_id: string
          location_id: string | null
          created_at: string
        }
        Insert: {
          id?: string
          payment_id: number
          part_index: number
          payment_method?: string | null
          network_name?: string | null
          provider_id?: number | null
          amount: number
          reference?: string | null
          user_id?: string
          location_id?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          payment_id?: number
          part_index?: number
          payment_method?: string | null
          network_name?: string | null
          provider_id?: number | null
          amount?: number
          reference?: string | null
          user_id?: string
          location_id?: string | null
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"payment_parts_payment_id_fkey","referencedRelation":"payments","columns":["payment_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      payment_provider_settings: {
        Row: {
          id: string
          user_id: string
          country_code: string
          context: string
          provider: string
          is_active: boolean
          config: Json
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id: string
          country_code: string
          context: string
          provider: string
          is_active?: boolean
          config?: Json
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          country_code?: string
          context?: string
          provider?: string
          is_active?: boolean
          config?: Json
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      payment_reconciliations: {
        Row: {
          id: string
          user_id: string
          reference: string | null
          status: string | null
          payload: Json | null
          created_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          reference?: string | null
          status?: string | null
          payload?: Json | null
          created_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          reference?: string | null
          status?: string | null
          payload?: Json | null
          created_at?: string
        }
        Relationships: []
      }
      payments: {
        Row: {
          id: number
          reference: string
          client_txn_id: string | null
          user_id: string
          api_source: string
          payment_method: string | null
          provider_id: number | null
          amount: number
          discount_amount: number
          discount_id: string | null
          product: string | null
          callback: string | null
          hash: string | null
          client_username: string | null
          mobile_no: string | null
          callback_status: string | null
          payment_status: string | null
          response_order_id: string | null
          response_desc: string | null
          response_source: string | null
          provider_reference: string | null
          status_reason: string | null
          response_code: number | null
          provider_metadata: Json | null
          customer_id: string | null
          location_id: string | null
          team_member_id: string | null
          shift_log_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: never
          reference: string
          client_txn_id?: string | null
          user_id?: string
          api_source: string
          payment_method?: string | null
          provider_id?: number | null
          amount: number
          discount_amount?: number
          discount_id?: string | null
          product?: string | null
          callback?: string | null
          hash?: string | null
          client_username?: string | null
          mobile_no?: string | null
          callback_status?: string | null
          payment_status?: string | null
          response_order_id?: string | null
          response_desc?: string | null
          response_source?: string | null
          provider_reference?: string | null
          status_reason?: string | null
          response_code?: number | null
          provider_metadata?: Json | null
          customer_id?: string | null
          location_id?: string | null
          team_member_id?: string | null
          shift_log_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: never
          reference?: string
          client_txn_id?: string | null
          user_id?: string
          api_source?: string
          payment_method?: string | null
          provider_id?: number | null
          amount?: number
          discount_amount?: number
          discount_id?: string | null
          product?: string | null
          callback?: string | null
          hash?: string | null
          client_username?: string | null
          mobile_no?: string | null
          callback_status?: string | null
          payment_status?: string | null
          response_order_id?: string | null
          response_desc?: string | null
          response_source?: string | null
          provider_reference?: string | null
          status_reason?: string | null
          response_code?: number | null
          provider_metadata?: Json | null
          customer_id?: string | null
          location_id?: string | null
          team_member_id?: string | null
          shift_log_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"payments_customer_id_fkey","referencedRelation":"customers","columns":["customer_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_categories: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          description: string | null
          icon_name: string | null
          image_url: string | null
          tile_color: string | null
          tile_label: string | null
          parent_id: string | null
          department_id: string | null
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          description?: string | null
          icon_name?: string | null
          image_url?: string | null
          tile_color?: string | null
          tile_label?: string | null
          parent_id?: string | null
          department_id?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          description?: string | null
          icon_name?: string | null
          image_url?: string | null
          tile_color?: string | null
          tile_label?: string | null
          parent_id?: string | null
          department_id?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_categories_department_id_fkey","referencedRelation":"pos_departments","columns":["department_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_categories_parent_id_fkey","referencedRelation":"pos_categories","columns":["parent_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_departments: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          description: string | null
          tile_color: string | null
          is_default: boolean
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          description?: string | null
          tile_color?: string | null
          is_default?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          description?: string | null
          tile_color?: string | null
          is_default?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_devices: {
        Row: {
          id: string
          user_id: string
          device_uid: string
          location_id: string | null
          device_name: string | null
          model: string | null
          manufacturer: string | null
          brand: string | null
          os_name: string | null
          os_version: string | null
          platform: string | null
          app_version: string | null
          app_build: string | null
          imei: string | null
          serial_number: string | null
          ip_address: string | null
          is_online: boolean
          last_seen_at: string
          last_active_at: string
          metadata: Json
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          device_uid: string
          location_id?: string | null
          device_name?: string | null
          model?: string | null
          manufacturer?: string | null
          brand?: string | null
          os_name?: string | null
          os_version?: string | null
          platform?: string | null
          app_version?: string | null
          app_build?: string | null
          imei?: string | null
          serial_number?: string | null
          ip_address?: string | null
          is_online?: boolean
          last_seen_at?: string
          last_active_at?: string
          metadata?: Json
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          device_uid?: string
          location_id?: string | null
          device_name?: string | null
          model?: string | null
          manufacturer?: string | null
          brand?: string | null
          os_name?: string | null
          os_version?: string | null
          platform?: string | null
          app_version?: string | null
          app_build?: string | null
          imei?: string | null
          serial_number?: string | null
          ip_address?: string | null
          is_online?: boolean
          last_seen_at?: string
          last_active_at?: string
          metadata?: Json
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_discounts: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          type: string
          amount: number | null
          apply_after_tax: boolean
          requires_passcode: boolean
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          type: string
          amount?: number | null
          apply_after_tax?: boolean
          requires_passcode?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          type?: string
          amount?: number | null
          apply_after_tax?: boolean
          requires_passcode?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_expense_categories: {
        Row: {
          category_key: string
          display_name: string
          icon: string | null
          is_active: boolean
          sort_order: number
        }
        Insert: {
          category_key: string
          display_name: string
          icon?: string | null
          is_active?: boolean
          sort_order?: number
        }
        Update: {
          category_key?: string
          display_name?: string
          icon?: string | null
          is_active?: boolean
          sort_order?: number
        }
        Relationships: []
      }
      pos_expense_payments: {
        Row: {
          id: string
          expense_id: string
          profile_id: string
          user_id: string
          amount: number
          payment_method: string | null
          notes: string | null
          payment_date: string
          created_at: string
          paid_before: number | null
        }
        Insert: {
          id?: string
          expense_id: string
          profile_id?: string
          user_id?: string
          amount: number
          payment_method?: string | null
          notes?: string | null
          payment_date?: string
          created_at?: string
          paid_before?: number | null
        }
        Update: {
          id?: string
          expense_id?: string
          profile_id?: string
          user_id?: string
          amount?: number
          payment_method?: string | null
          notes?: string | null
          payment_date?: string
          created_at?: string
          paid_before?: number | null
        }
        Relationships: [
          {"foreignKeyName":"pos_expense_payments_expense_id_fkey","referencedRelation":"pos_expenses","columns":["expense_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_expenses: {
        Row: {
          id: string
          profile_id: string
          user_id: string
          location_id: string | null
          vendor_id: string
          amount: number
          paid_amount: number
          category: string | null
          expense_type: string | null
          due_date: string | null
          bill_id: string | null
          message: string | null
          attachment_url: string | null
          status: string
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          profile_id?: string
          user_id?: string
          location_id?: string | null
          vendor_id: string
          amount: number
          paid_amount?: number
          category?: string | null
          expense_type?: string | null
          due_date?: string | null
          bill_id?: string | null
          message?: string | null
          attachment_url?: string | null
          status?: string
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          profile_id?: string
          user_id?: string
          location_id?: string | null
          vendor_id?: string
          amount?: number
          paid_amount?: number
          category?: string | null
          expense_type?: string | null
          due_date?: string | null
          bill_id?: string | null
          message?: string | null
          attachment_url?: string | null
          status?: string
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_expenses_vendor_id_fkey","referencedRelation":"pos_vendors","columns":["vendor_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_floors: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          description: string | null
          sort_order: number
          is_default: boolean
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          description?: string | null
          sort_order?: number
          is_default?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          description?: string | null
          sort_order?: number
          is_default?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_item_modifier_groups: {
        Row: {
          id: string
          item_id: string
          group_id: string
          user_id: string
          sort_order: number
          created_at: string
        }
        Insert: {
          id?: string
          item_id: string
          group_id: string
          user_id?: string
          sort_order?: number
          created_at?: string
        }
        Update: {
          id?: string
          item_id?: string
          group_id?: string
          user_id?: string
          sort_order?: number
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_item_modifier_groups_group_id_fkey","referencedRelation":"pos_modifier_groups","columns":["group_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_item_modifier_groups_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_items: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          description: string | null
          image_url: string | null
          tile_color: string | null
          barcode: string | null
          stock_keeping_unit: string | null
          price: number
          category_id: string | null
          department_id: string | null
          unit_id: string | null
          recipe_id: string | null
          stock_quantity: number
          track_stock: boolean
          is_taxable: boolean
          is_active: boolean
          recipe_auto_deplete: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          description?: string | null
          image_url?: string | null
          tile_color?: string | null
          barcode?: string | null
          stock_keeping_unit?: string | null
          price?: number
          category_id?: string | null
          department_id?: string | null
          unit_id?: string | null
          recipe_id?: string | null
          stock_quantity?: number
          track_stock?: boolean
          is_taxable?: boolean
          is_active?: boolean
          recipe_auto_deplete?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          description?: string | null
          image_url?: string | null
          tile_color?: string | null
          barcode?: string | null
          stock_keeping_unit?: string | null
          price?: number
          category_id?: string | null
          department_id?: string | null
          unit_id?: string | null
          recipe_id?: string | null
          stock_quantity?: number
          track_stock?: boolean
          is_taxable?: boolean
          is_active?: boolean
          recipe_auto_deplete?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_items_category_id_fkey","referencedRelation":"pos_categories","columns":["category_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_items_department_id_fkey","referencedRelation":"pos_departments","columns":["department_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_locations: {
        Row: {
          id: string
          user_id: string
          name: string
          business_name: string | null
          nickname: string | null
          description: string | null
          address_line_1: string | null
          address_line_2: string | null
          city: string | null
          state_province: string | null
          postal_code: string | null
          country: string | null
          phone: string | null
          email: string | null
          is_default: boolean
          is_active: boolean
          report_day_cutoff: string | null
          report_timezone: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          name: string
          business_name?: string | null
          nickname?: string | null
          description?: string | null
          address_line_1?: string | null
          address_line_2?: string | null
          city?: string | null
          state_province?: string | null
          postal_code?: string | null
          country?: string | null
          phone?: string | null
          email?: string | null
          is_default?: boolean
          is_active?: boolean
          report_day_cutoff?: string | null
          report_timezone?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          name?: string
          business_name?: string | null
          nickname?: string | null
          description?: string | null
          address_line_1?: string | null
          address_line_2?: string | null
          city?: string | null
          state_province?: string | null
          postal_code?: string | null
          country?: string | null
          phone?: string | null
          email?: string | null
          is_default?: boolean
          is_active?: boolean
          report_day_cutoff?: string | null
          report_timezone?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_modifier_groups: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          type: string
          min_selection: number
          max_selection: number | null
          sort_order: number
          is_required: boolean
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          type?: string
          min_selection?: number
          max_selection?: number | null
          sort_order?: number
          is_required?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          type?: string
          min_selection?: number
          max_selection?: number | null
          sort_order?: number
          is_required?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_modifier_options: {
        Row: {
          id: string
          group_id: string
          user_id: string
          name: string
          price: number
          is_default: boolean
          sort_order: number
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          group_id: string
          user_id?: string
          name: string
          price?: number
          is_default?: boolean
          sort_order?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          group_id?: string
          user_id?: string
          name?: string
          price?: number
          is_default?: boolean
          sort_order?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_modifier_options_group_id_fkey","referencedRelation":"pos_modifier_groups","columns":["group_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_product_recipes: {
        Row: {
          id: string
          item_id: string
          recipe_id: string
          quantity_used: number
          user_id: string
          location_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          item_id: string
          recipe_id: string
          quantity_used?: number
          user_id?: string
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          item_id?: string
          recipe_id?: string
          quantity_used?: number
          user_id?: string
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_product_recipes_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_product_recipes_recipe_id_fkey","referencedRelation":"pos_recipes","columns":["recipe_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_push_tokens: {
        Row: {
          token: string
          user_id: string
          platform: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          token: string
          user_id?: string
          platform?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          token?: string
          user_id?: string
          platform?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_recipe_components: {
        Row: {
          id: string
          recipe_id: string
          storage_item_id: string | null
          quantity_required: number
          user_id: string
        }
        Insert: {
          id?: string
          recipe_id: string
          storage_item_id?: string | null
          quantity_required?: number
          user_id?: string
        }
        Update: {
          id?: string
          recipe_id?: string
          storage_item_id?: string | null
          quantity_required?: number
          user_id?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_recipe_components_recipe_id_fkey","referencedRelation":"pos_recipes","columns":["recipe_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_recipe_components_storage_item_id_fkey","referencedRelation":"pos_storage_items","columns":["storage_item_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_recipe_stock_movements: {
        Row: {
          id: string
          recipe_id: string
          movement_type: string
          quantity: number
          notes: string | null
          user_id: string
          created_at: string
        }
        Insert: {
          id?: string
          recipe_id: string
          movement_type: string
          quantity: number
          notes?: string | null
          user_id?: string
          created_at?: string
        }
        Update: {
          id?: string
          recipe_id?: string
          movement_type?: string
          quantity?: number
          notes?: string | null
          user_id?: string
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_recipe_stock_movements_recipe_id_fkey","referencedRelation":"pos_recipes","columns":["recipe_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_recipes: {
        Row: {
          id: string
          user_id: string
          name: string
          description: string | null
          cost: number
          quantity: number
          unit_id: string | null
          current_stock: number
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          name: string
          description?: string | null
          cost?: number
          quantity?: number
          unit_id?: string | null
          current_stock?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          name?: string
          description?: string | null
          cost?: number
          quantity?: number
          unit_id?: string | null
          current_stock?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_recipes_unit_id_fkey","referencedRelation":"pos_units","columns":["unit_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_shifts: {
        Row: {
          id: string
          user_id: string
          name: string
          color: string | null
          start_time: string | null
          end_time: string | null
          is_overnight: boolean
          is_active: boolean
          location_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          name: string
          color?: string | null
          start_time?: string | null
          end_time?: string | null
          is_overnight?: boolean
          is_active?: boolean
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          name?: string
          color?: string | null
          start_time?: string | null
          end_time?: string | null
          is_overnight?: boolean
          is_active?: boolean
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_shifts_location_id_fkey","referencedRelation":"pos_locations","columns":["location_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_storage_items: {
        Row: {
          id: string
          user_id: string
          name: string | null
          cost_per_unit: number
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          name?: string | null
          cost_per_unit?: number
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          name?: string | null
          cost_per_unit?: number
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_tables: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          floor_id: string | null
          name: string
          seats: number
          status: string
          shape: string
          sort_order: number
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          floor_id?: string | null
          name: string
          seats?: number
          status?: string
          shape?: string
          sort_order?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          floor_id?: string | null
          name?: string
          seats?: number
          status?: string
          shape?: string
          sort_order?: number
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_tables_floor_id_fkey","referencedRelation":"pos_floors","columns":["floor_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_tax_items: {
        Row: {
          id: string
          tax_id: string
          item_id: string
          user_id: string
          location_id: string | null
          created_at: string
        }
        Insert: {
          id?: string
          tax_id: string
          item_id: string
          user_id?: string
          location_id?: string | null
          created_at?: string
        }
        Update: {
          id?: string
          tax_id?: string
          item_id?: string
          user_id?: string
          location_id?: string | null
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_tax_items_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_tax_items_tax_id_fkey","referencedRelation":"pos_taxes","columns":["tax_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_taxes: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          name: string
          rate: number
          apply_to_all: boolean
          collection_method: string | null
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          name: string
          rate?: number
          apply_to_all?: boolean
          collection_method?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          rate?: number
          apply_to_all?: boolean
          collection_method?: string | null
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_transaction_items: {
        Row: {
          id: string
          transaction_id: string
          item_id: string | null
          quantity: number
          price_per_unit: number
          discount_amount: number
          total_price: number
          created_at: string
        }
        Insert: {
          id?: string
          transaction_id: string
          item_id?: string | null
          quantity?: number
          price_per_unit?: number
          discount_amount?: number
          total_price?: number
          created_at?: string
        }
        Update: {
          id?: string
          transaction_id?: string
          item_id?: string | null
          quantity?: number
          price_per_unit?: number
          discount_amount?: number
          total_price?: number
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_transaction_items_transaction_id_fkey","referencedRelation":"pos_transactions","columns":["transaction_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_transactions: {
        Row: {
          id: string
          user_id: string
          reference_number: string | null
          payment_method: string | null
          payment_provider: string | null
          payment_reference: string | null
          notes: string | null
          payment_status: string
          total_amount: number
          customer_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          reference_number?: string | null
          payment_method?: string | null
          payment_provider?: string | null
          payment_reference?: string | null
          notes?: string | null
          payment_status?: string
          total_amount?: number
          customer_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          reference_number?: string | null
          payment_method?: string | null
          payment_provider?: string | null
          payment_reference?: string | null
          notes?: string | null
          payment_status?: string
          total_amount?: number
          customer_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_units: {
        Row: {
          id: string
          user_id: string | null
          location_id: string | null
          name: string
          abbreviation: string
          category: string | null
          precision: number | null
          is_system: boolean
          track_stock: boolean
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string | null
          location_id?: string | null
          name: string
          abbreviation: string
          category?: string | null
          precision?: number | null
          is_system?: boolean
          track_stock?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string | null
          location_id?: string | null
          name?: string
          abbreviation?: string
          category?: string | null
          precision?: number | null
          is_system?: boolean
          track_stock?: boolean
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      pos_variation_recipes: {
        Row: {
          id: string
          variation_id: string
          recipe_id: string
          quantity_used: number
          user_id: string
          location_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          variation_id: string
          recipe_id: string
          quantity_used?: number
          user_id?: string
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          variation_id?: string
          recipe_id?: string
          quantity_used?: number
          user_id?: string
          location_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"pos_variation_recipes_recipe_id_fkey","referencedRelation":"pos_recipes","columns":["recipe_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"pos_variation_recipes_variation_id_fkey","referencedRelation":"pos_variations","columns":["variation_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_variations: {
        Row: {
          id: string
          item_id: string
          user_id: string
          location_id: string | null
          name: string
          price: number
          cost_price: number | null
          cost_mode: string | null
          stock_quantity: number
          track_stock: boolean
          is_active: boolean
          is_default: boolean
          barcode: string | null
          sku: string | null
          gtin: string | null
          unit_id: string | null
          recipe_id: string | null
          expiry_date: string | null
          sync_status: string | null
          created_at: string
          updated_at: string
          past_costs: Json | null
        }
        Insert: {
          id?: string
          item_id: string
          user_id?: string
          location_id?: string | null
          name?: string
          price?: number
          cost_price?: number | null
          cost_mode?: string | null
          stock_quantity?: number
          track_stock?: boolean
          is_active?: boolean
          is_default?: boolean
          barcode?: string | null
          sku?: string | null
          gtin?: string | null
          unit_id?: string | null
          recipe_id?: string | null
          expiry_date?: string | null
          sync_status?: string | null
          created_at?: string
          updated_at?: string
          past_costs?: Json | null
        }
        Update: {
          id?: string
          item_id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          price?: number
          cost_price?: number | null
          cost_mode?: string | null
          stock_quantity?: number
          track_stock?: boolean
          is_active?: boolean
          is_default?: boolean
          barcode?: string | null
          sku?: string | null
          gtin?: string | null
          unit_id?: string | null
          recipe_id?: string | null
          expiry_date?: string | null
          sync_status?: string | null
          created_at?: string
          updated_at?: string
          past_costs?: Json | null
        }
        Relationships: [
          {"foreignKeyName":"pos_variations_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      pos_vendors: {
        Row: {
          id: string
          profile_id: string
          user_id: string
          location_id: string | null
          name: string
          email: string | null
          phone: string | null
          address: string | null
          default_category: string | null
          bank_account_name: string | null
          bank_account_number: string | null
          bank_name: string | null
          bank_routing_number: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          profile_id?: string
          user_id?: string
          location_id?: string | null
          name: string
          email?: string | null
          phone?: string | null
          address?: string | null
          default_category?: string | null
          bank_account_name?: string | null
          bank_account_number?: string | null
          bank_name?: string | null
          bank_routing_number?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          profile_id?: string
          user_id?: string
          location_id?: string | null
          name?: string
          email?: string | null
          phone?: string | null
          address?: string | null
          default_category?: string | null
          bank_account_name?: string | null
          bank_account_number?: string | null
          bank_name?: string | null
          bank_routing_number?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      profiles: {
        Row: {
          id: string
          username: string | null
          mobile_number: string | null
          business_name: string | null
          business_logo_path: string | null
          business_type: string | null
          location_type: string | null
          address_line_1: string | null
          address_line_2: string | null
          city: string | null
          postal_code: string | null
          country_id: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id: string
          username?: string | null
          mobile_number?: string | null
          business_name?: string | null
          business_logo_path?: string | null
          business_type?: string | null
          location_type?: string | null
          address_line_1?: string | null
          address_line_2?: string | null
          city?: string | null
          postal_code?: string | null
          country_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          username?: string | null
          mobile_number?: string | null
          business_name?: string | null
          business_logo_path?: string | null
          business_type?: string | null
          location_type?: string | null
          address_line_1?: string | null
          address_line_2?: string | null
          city?: string | null
          postal_code?: string | null
          country_id?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      receipts: {
        Row: {
          id: string
          payment_id: number
          receipt_type: string
          receipt_format: string
          receipt_data: Json | null
          print_status: string
          error_message: string | null
          printed_by: string | null
          user_id: string
          printed_at: string
          created_at: string
        }
        Insert: {
          id?: string
          payment_id: number
          receipt_type?: string
          receipt_format?: string
          receipt_data?: Json | null
          print_status?: string
          error_message?: string | null
          printed_by?: string | null
          user_id?: string
          printed_at?: string
          created_at?: string
        }
        Update: {
          id?: string
          payment_id?: number
          receipt_type?: string
          receipt_format?: string
          receipt_data?: Json | null
          print_status?: string
          error_message?: string | null
          printed_by?: string | null
          user_id?: string
          printed_at?: string
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"receipts_payment_id_fkey","referencedRelation":"payments","columns":["payment_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      saved_order_items: {
        Row: {
          id: string
          line_no: number
          saved_order_id: string
          item_id: string | null
          variation_id: string | null
          quantity: number
          price_per_unit: number
          total_price: number
          status: string
          note: string | null
          modifiers: Json
          is_new: boolean
          location_id: string | null
          created_at: string
          updated_at: string
          origin_id: string | null
          user_id: string
        }
        Insert: {
          id?: string
          line_no?: never
          saved_order_id: string
          item_id?: string | null
          variation_id?: string | null
          quantity?: number
          price_per_unit?: number
          total_price?: number
          status?: string
          note?: string | null
          modifiers?: Json
          is_new?: boolean
          location_id?: string | null
          created_at?: string
          updated_at?: string
          origin_id?: string | null
          user_id?: string
        }
        Update: {
          id?: string
          line_no?: never
          saved_order_id?: string
          item_id?: string | null
          variation_id?: string | null
          quantity?: number
          price_per_unit?: number
          total_price?: number
          status?: string
          note?: string | null
          modifiers?: Json
          is_new?: boolean
          location_id?: string | null
          created_at?: string
          updated_at?: string
          origin_id?: string | null
          user_id?: string
        }
        Relationships: [
          {"foreignKeyName":"saved_order_items_item_id_fkey","referencedRelation":"pos_items","columns":["item_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_order_items_saved_order_id_fkey","referencedRelation":"saved_orders","columns":["saved_order_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_order_items_variation_id_fkey","referencedRelation":"pos_variations","columns":["variation_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      saved_orders: {
        Row: {
          id: string
          user_id: string
          location_id: string | null
          customer_id: string | null
          table_id: string | null
          status: string
          ticket_name: string | null
          ticket_code: string | null
          notes: string | null
          ticket_source: string
          total_amount: number
          discount_amount: number
          assigned_to: string | null
          created_by: string | null
          completed_by: string | null
          completed_at: string | null
          voided_at: string | null
          voided_by: string | null
          void_reason_code: string | null
          void_reason_note: string | null
          bill_print_count: number
          first_bill_printed_at: string | null
          last_bill_printed_at: string | null
          last_bill_printed_by: string | null
          action_authorization_id: string | null
          created_at: string
          updated_at: string
          merged_into: string | null
          continues: string | null
          paid_by: string | null
          paid_again_by: string[]
          part_paid: number | null
        }
        Insert: {
          id?: string
          user_id?: string
          location_id?: string | null
          customer_id?: string | null
          table_id?: string | null
          status?: string
          ticket_name?: string | null
          ticket_code?: string | null
          notes?: string | null
          ticket_source?: string
          total_amount?: number
          discount_amount?: number
          assigned_to?: string | null
          created_by?: string | null
          completed_by?: string | null
          completed_at?: string | null
          voided_at?: string | null
          voided_by?: string | null
          void_reason_code?: string | null
          void_reason_note?: string | null
          bill_print_count?: number
          first_bill_printed_at?: string | null
          last_bill_printed_at?: string | null
          last_bill_printed_by?: string | null
          action_authorization_id?: string | null
          created_at?: string
          updated_at?: string
          merged_into?: string | null
          continues?: string | null
          paid_by?: string | null
          paid_again_by?: string[]
          part_paid?: number | null
        }
        Update: {
          id?: string
          user_id?: string
          location_id?: string | null
          customer_id?: string | null
          table_id?: string | null
          status?: string
          ticket_name?: string | null
          ticket_code?: string | null
          notes?: string | null
          ticket_source?: string
          total_amount?: number
          discount_amount?: number
          assigned_to?: string | null
          created_by?: string | null
          completed_by?: string | null
          completed_at?: string | null
          voided_at?: string | null
          voided_by?: string | null
          void_reason_code?: string | null
          void_reason_note?: string | null
          bill_print_count?: number
          first_bill_printed_at?: string | null
          last_bill_printed_at?: string | null
          last_bill_printed_by?: string | null
          action_authorization_id?: string | null
          created_at?: string
          updated_at?: string
          merged_into?: string | null
          continues?: string | null
          paid_by?: string | null
          paid_again_by?: string[]
          part_paid?: number | null
        }
        Relationships: [
          {"foreignKeyName":"saved_orders_assigned_to_fkey","referencedRelation":"team_members","columns":["assigned_to"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_orders_completed_by_fkey","referencedRelation":"team_members","columns":["completed_by"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_orders_created_by_fkey","referencedRelation":"team_members","columns":["created_by"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_orders_customer_id_fkey","referencedRelation":"customers","columns":["customer_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"saved_orders_table_id_fkey","referencedRelation":"pos_tables","columns":["table_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      shift_assignments: {
        Row: {
          id: string
          business_owner_id: string
          team_member_id: string
          shift_id: string
          is_active: boolean
          day_of_week: number | null
          effective_from: string
          created_at: string
        }
        Insert: {
          id?: string
          business_owner_id?: string
          team_member_id: string
          shift_id: string
          is_active?: boolean
          day_of_week?: number | null
          effective_from?: string
          created_at?: string
        }
        Update: {
          id?: string
          business_owner_id?: string
          team_member_id?: string
          shift_id?: string
          is_active?: boolean
          day_of_week?: number | null
          effective_from?: string
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"shift_assignments_shift_id_fkey","referencedRelation":"pos_shifts","columns":["shift_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"shift_assignments_team_member_id_fkey","referencedRelation":"team_members","columns":["team_member_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      shift_logs: {
        Row: {
          id: string
          business_owner_id: string
          shift_id: string | null
          team_member_id: string | null
          clock_session_id: string | null
          location_id: string | null
          clock_in_time: string
          clock_out_time: string | null
          scheduled_start: string | null
          scheduled_end: string | null
          actual_hours: number | null
          status: string
          notes: string | null
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          business_owner_id?: string
          shift_id?: string | null
          team_member_id?: string | null
          clock_session_id?: string | null
          location_id?: string | null
          clock_in_time: string
          clock_out_time?: string | null
          scheduled_start?: string | null
          scheduled_end?: string | null
          actual_hours?: number | null
          status?: string
          notes?: string | null
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          business_owner_id?: string
          shift_id?: string | null
          team_member_id?: string | null
          clock_session_id?: string | null
          location_id?: string | null
          clock_in_time?: string
          clock_out_time?: string | null
          scheduled_start?: string | null
          scheduled_end?: string | null
          actual_hours?: number | null
          status?: string
          notes?: string | null
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"shift_logs_shift_id_fkey","referencedRelation":"pos_shifts","columns":["shift_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"shift_logs_team_member_id_fkey","referencedRelation":"team_members","columns":["team_member_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      system_units: {
        Row: {
          id: string
          name: string
          abbreviation: string
          category: string
          precision: number
        }
        Insert: {
          id?: string
          name: string
          abbreviation: string
          category: string
          precision?: number
        }
        Update: {
          id?: string
          name?: string
          abbreviation?: string
          category?: string
          precision?: number
        }
        Relationships: []
      }
      taken_off_lines: {
        Row: {
          id: number
          ticket_id: string
          user_id: string
          line: Json
          created_at: string
        }
        Insert: {
          id?: never
          ticket_id: string
          user_id?: string
          line: Json
          created_at?: string
        }
        Update: {
          id?: never
          ticket_id?: string
          user_id?: string
          line?: Json
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"taken_off_lines_ticket_id_fkey","referencedRelation":"saved_orders","columns":["ticket_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      team_member_sales: {
        Row: {
          id: string
          business_owner_id: string
          team_member_id: string
          session_id: string | null
          payment_id: number | null
          sale_amount: number
          commission_rate: number
          commission_amount: number
          sale_date: string
        }
        Insert: {
          id?: string
          business_owner_id?: string
          team_member_id: string
          session_id?: string | null
          payment_id?: number | null
          sale_amount?: number
          commission_rate?: number
          commission_amount?: number
          sale_date?: string
        }
        Update: {
          id?: string
          business_owner_id?: string
          team_member_id?: string
          session_id?: string | null
          payment_id?: number | null
          sale_amount?: number
          commission_rate?: number
          commission_amount?: number
          sale_date?: string
        }
        Relationships: [
          {"foreignKeyName":"team_member_sales_team_member_id_fkey","referencedRelation":"team_members","columns":["team_member_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      team_members: {
        Row: {
          id: string
          business_owner_id: string
          user_id: string | null
          preferred_name: string
          last_name: string | null
          mobile_number: string | null
          email: string | null
          location: string | null
          job_role_id: string | null
          department_id: string | null
          location_id: string | null
          pin_code: string
          permissions: Json
          is_active: boolean
          created_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          business_owner_id?: string
          user_id?: string | null
          preferred_name: string
          last_name?: string | null
          mobile_number?: string | null
          email?: string | null
          location?: string | null
          job_role_id?: string | null
          department_id?: string | null
          location_id?: string | null
          pin_code: string
          permissions?: Json
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          business_owner_id?: string
          user_id?: string | null
          preferred_name?: string
          last_name?: string | null
          mobile_number?: string | null
          email?: string | null
          location?: string | null
          job_role_id?: string | null
          department_id?: string | null
          location_id?: string | null
          pin_code?: string
          permissions?: Json
          is_active?: boolean
          created_at?: string
          updated_at?: string
        }
        Relationships: [
          {"foreignKeyName":"team_members_job_role_id_fkey","referencedRelation":"job_roles","columns":["job_role_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      ticket_action_events: {
        Row: {
          id: string
          user_id: string
          idempotency_key: string
          ticket_id: string | null
          location_id: string | null
          approved_by: string | null
          action: string
          status: string
          policy_version: number | null
          was_offline: boolean
          error_message: string | null
          occurred_at: string
          updated_at: string
        }
        Insert: {
          id?: string
          user_id?: string
          idempotency_key: string
          ticket_id?: string | null
          location_id?: string | null
          approved_by?: string | null
          action: string
          status?: string
          policy_version?: number | null
          was_offline?: boolean
          error_message?: string | null
          occurred_at?: string
          updated_at?: string
        }
        Update: {
          id?: string
          user_id?: string
          idempotency_key?: string
          ticket_id?: string | null
          location_id?: string | null
          approved_by?: string | null
          action?: string
          status?: string
          policy_version?: number | null
          was_offline?: boolean
          error_message?: string | null
          occurred_at?: string
          updated_at?: string
        }
        Relationships: []
      }
      ticket_assignments: {
        Row: {
          id: string
          ticket_id: string
          assigned_from: string | null
          assigned_to: string | null
          assigned_by: string | null
          notes: string | null
          user_id: string
          location_id: string | null
          assigned_at: string
        }
        Insert: {
          id?: string
          ticket_id: string
          assigned_from?: string | null
          assigned_to?: string | null
          assigned_by?: string | null
          notes?: string | null
          user_id?: string
          location_id?: string | null
          assigned_at?: string
        }
        Update: {
          id?: string
          ticket_id?: string
          assigned_from?: string | null
          assigned_to?: string | null
          assigned_by?: string | null
          notes?: string | null
          user_id?: string
          location_id?: string | null
          assigned_at?: string
        }
        Relationships: [
          {"foreignKeyName":"ticket_assignments_assigned_by_fkey","referencedRelation":"team_members","columns":["assigned_by"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"ticket_assignments_assigned_from_fkey","referencedRelation":"team_members","columns":["assigned_from"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"ticket_assignments_assigned_to_fkey","referencedRelation":"team_members","columns":["assigned_to"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"ticket_assignments_ticket_id_fkey","referencedRelation":"saved_orders","columns":["ticket_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      ticket_changes: {
        Row: {
          user_id: string
          id: string
          lines: Json | null
          created_at: string
        }
        Insert: {
          user_id?: string
          id: string
          lines?: Json | null
          created_at?: string
        }
        Update: {
          user_id?: string
          id?: string
          lines?: Json | null
          created_at?: string
        }
        Relationships: []
      }
      ticket_links: {
        Row: {
          ticket_id: string
          linked_id: string
          user_id: string
        }
        Insert: {
          ticket_id: string
          linked_id: string
          user_id?: string
        }
        Update: {
          ticket_id?: string
          linked_id?: string
          user_id?: string
        }
        Relationships: [
          {"foreignKeyName":"ticket_links_linked_id_fkey","referencedRelation":"saved_orders","columns":["linked_id"],"referencedColumns":["id"],"isOneToOne":false},
          {"foreignKeyName":"ticket_links_ticket_id_fkey","referencedRelation":"saved_orders","columns":["ticket_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      ticket_rounds: {
        Row: {
          id: number
          previous_id: number
          user_id: string
          change_id: string
          ticket_id: string
          location_id: string | null
          is_first: boolean
          ticket: Json
          lines: Json
          created_at: string
        }
        Insert: {
          id?: never
          previous_id: number
          user_id?: string
          change_id: string
          ticket_id: string
          location_id?: string | null
          is_first: boolean
          ticket: Json
          lines: Json
          created_at?: string
        }
        Update: {
          id?: never
          previous_id?: number
          user_id?: string
          change_id?: string
          ticket_id?: string
          location_id?: string | null
          is_first?: boolean
          ticket?: Json
          lines?: Json
          created_at?: string
        }
        Relationships: [
          {"foreignKeyName":"ticket_rounds_ticket_id_fkey","referencedRelation":"saved_orders","columns":["ticket_id"],"referencedColumns":["id"],"isOneToOne":false},
        ]
      }
      user_notifications: {
        Row: {
          id: string
          user_id: string
          event_key: string
          source_app: string | null
          category: string | null
          title: string | null
          message: string | null
          payload: Json
          read_at: string | null
          created_at: string
          updated_at: string
          location_id: string | null
        }
        Insert: {
          id?: string
          user_id?: string
          event_key: string
          source_app?: string | null
          category?: string | null
          title?: string | null
          message?: string | null
          payload?: Json
          read_at?: string | null
          created_at?: string
          updated_at?: string
          location_id?: string | null
        }
        Update: {
          id?: string
          user_id?: string
          event_key?: string
          source_app?: string | null
          category?: string | null
          title?: string | null
          message?: string | null
          payload?: Json
          read_at?: string | null
          created_at?: string
          updated_at?: string
          location_id?: string | null
        }
        Relationships: []
      }
    }
    Views: {
      inventory_balance_drift: {
        Row: {
          variation_id: string | null
          cached_balance: number | null
          ledger_sum: number | null
          drift: number | null
          location_id: string | null
        }
        Relationships: []
      }
      suspected_duplicate_payments: {
        Row: {
          payment_id_a: number | null
          payment_id_b: number | null
          amount: number | null
          payment_method: string | null
          created_at_b: string | null
          seconds_apart: number | null
          location_id: string | null
        }
        Relationships: []
      }
      tickets_with_team_info: {
        Row: {
          id: string | null
          user_id: string | null
          location_id: string | null
          customer_id: string | null
          table_id: string | null
          status: string | null
          ticket_name: string | null
          ticket_code: string | null
          notes: string | null
          ticket_source: string | null
          total_amount: number | null
          discount_amount: number | null
          assigned_to: string | null
          created_by: string | null
          completed_by: string | null
          completed_at: string | null
          voided_at: string | null
          voided_by: string | null
          void_reason_code: string | null
          void_reason_note: string | null
          bill_print_count: number | null
          first_bill_printed_at: string | null
          last_bill_printed_at: string | null
          last_bill_printed_by: string | null
          action_authorization_id: string | null
          created_at: string | null
          updated_at: string | null
          merged_into: string | null
          continues: string | null
          paid_by: string | null
          paid_again_by: string[] | null
          part_paid: number | null
          customer_name: string | null
          customer_phone: string | null
          customer_email: string | null
          created_by_name: string | null
          assigned_to_name: string | null
          completed_by_name: string | null
          voided_by_name: string | null
        }
        Relationships: []
      }
      unattributed_payments: {
        Row: {
          id: number | null
          reference: string | null
          amount: number | null
          payment_method: string | null
          created_at: string | null
          location_id: string | null
        }
        Relationships: []
      }
    }
    Functions: {
      accrue_loyalty_points: {
        Args: {
          p_payment_id: number
          p_program_id: string
          p_points: number
          p_base_points: number
          p_bonus_points: number
        }
        Returns: Json
      }
      add_items: {
        Args: {
          p_items: Json
          p_variations: Json
          p_run?: string | null
        }
        Returns: undefined
      }
      adjust_recipe_stock: {
        Args: {
          p_movement_id: string
          p_recipe_id: string
          p_movement_type: string
          p_quantity: number
          p_notes?: string | null
        }
        Returns: Json
      }
      adjust_variation_stock_and_log: {
        Args: {
          p_variation_id: string
          p_new_stock_quantity: number
          p_user_id: string
          p_adjustment_type: string
          p_adjustment_amount: number
          p_previous_stock: number
          p_notes?: string | null
        }
        Returns: undefined
      }
      authorize_ticket_action: {
        Args: {
          p_ticket_id: string
          p_action: string
          p_pin?: string | null
          p_idempotency_key?: string | null
        }
        Returns: { event_id: string | null; approved_by: string | null; bill_print_count: number | null }[]
      }
      begin_item_import: {
        Args: {
          p_location_id: string
          p_run: string
        }
        Returns: undefined
      }
      begin_transaction: {
        Args: never
        Returns: undefined
      }
      catalog_changes: {
        Args: {
          p_location_id: string
          p_since?: string | null
          p_also?: string[]
          p_after?: string | null
          p_most?: number
        }
        Returns: Json
      }
      change_record: {
        Args: {
          p_table: string
          p_id: string
          p_changed: Json
          p_loaded?: Json
          p_lists?: Json
        }
        Returns: Json
      }
      check_user_exists: {
        Args: {
          email_input: string
        }
        Returns: boolean
      }
      check_user_exists_simple: {
        Args: {
          email_input: string
        }
        Returns: boolean
      }
      close_ticket: {
        Args: {
          p_ticket: Json
          p_items?: Json | null
          p_loaded?: Json | null
          p_payment_id?: string | null
          p_change_id?: string | null
          p_earlier_ids?: string[]
        }
        Returns: Json
      }
      commit_transaction: {
        Args: {
          client_id: string
        }
        Returns: undefined
      }
      complete_ticket_action_event: {
        Args: {
          p_event_id: string
          p_status: string
          p_error_message?: string | null
        }
        Returns: undefined
      }
      end_shift: {
        Args: {
          p_shift_log_id: string
        }
        Returns: undefined
      }
      ensure_owner_role_and_member: {
        Args: {
          owner_user_id: string
        }
        Returns: string
      }
      ensure_owner_team_member: {
        Args: {
          owner_user_id: string
          requested_pin?: string | null
        }
        Returns: string
      }
      find_payment_by_callback_token: {
        Args: {
          p_token: string
        }
        Returns: { id: number | null; user_id: string | null; reference: string | null; hash: string | null; amount: number | null }[]
      }
      generate_unique_pin: {
        Args: {
          p_owner_id: string
        }
        Returns: string
      }
      get_active_shift_log: {
        Args: {
          p_team_member_id: string
        }
        Returns: { id: string | null; shift_id: string | null; shift_name: string | null; shift_color: string | null; location_id: string | null; clock_in_time: string | null; scheduled_start: string | null; scheduled_end: string | null; status: string | null; hours_worked: number | null }[]
      }
      get_assigned_shift_for_today: {
        Args: {
          p_team_member_id: string
          p_location_id?: string | null
        }
        Returns: { shift_id: string | null; shift_name: string | null; shift_color: string | null; start_time: string | null; end_time: string | null; is_overnight: boolean | null; location_id: string | null; location_name: string | null }[]
      }
      get_pos_server_time: {
        Args: never
        Returns: string
      }
      get_sales_marks: {
        Args: {
          p_user_id: string
          p_start: string
          p_end: string
          p_location_id?: string | null
          p_member_id?: string | null
        }
        Returns: Json
      }
      get_unified_sales_report: {
        Args: {
          p_user_id: string
          p_start: string
          p_end: string
          p_location_ids?: string[] | null
        }
        Returns: { net_sales: number | null; discounts: number | null; gross_sales: number | null; tax_collected: number | null; cogs: number | null; transaction_count: number | null; payment_channels: Json | null }[]
      }
      is_username_free: {
        Args: {
          p_username: string
        }
        Returns: boolean
      }
      merge_tickets: {
        Args: {
          p_target_id: string
          p_source_id: string
          p_voided_by?: string | null
          p_change_id?: string | null
          p_joined?: Json
        }
        Returns: Json
      }
      online_orders: {
        Args: {
          p_location_id?: string | null
          p_since?: string | null
        }
        Returns: Json
      }
      record_inventory_movement: {
        Args: {
          p_variation_id: string
          p_movement_type: string
          p_quantity_delta: number
          p_client_movement_id: string
          p_location_id?: string | null
          p_reference_type?: string | null
          p_reference_id?: string | null
          p_actor_type?: string
          p_actor_team_member_id?: string | null
          p_allow_negative?: boolean
          p_occurred_at?: string | null
          p_happened_at?: string | null
          p_counted?: number | null
        }
        Returns: Json
      }
      record_inventory_movements: {
        Args: {
          p_movements: Json
        }
        Returns: Json
      }
      replace_items: {
        Args: {
          p_old_ids: string[]
          p_new_ids: string[]
          p_run?: string | null
          p_items?: Json
          p_variations?: Json
        }
        Returns: undefined
      }
      rollback_transaction: {
        Args: {
          client_id: string
        }
        Returns: undefined
      }
      save_online_sale: {
        Args: {
          p_payment: Json
          p_ticket: Json
          p_lines: Json
        }
        Returns: Json
      }
      save_ticket_with_items: {
        Args: {
          p_ticket: Json
          p_items?: Json
          p_loaded?: Json
          p_change_id?: string | null
          p_earlier_ids?: string[]
          p_is_late?: boolean
        }
        Returns: Json
      }
      save_tickets_with_items: {
        Args: {
          p_saves: Json
        }
        Returns: Json
      }
      split_ticket: {
        Args: {
          p_ticket_id: string
          p_moves: Json
          p_new_ticket_name?: string | null
          p_created_by?: string | null
          p_new_ticket_id?: string | null
          p_change_id?: string | null
        }
        Returns: Json
      }
      start_shift: {
        Args: {
          p_team_member_id: string
          p_location_id?: string | null
          p_shift_id?: string | null
          p_notes?: string | null
        }
        Returns: string
      }
      sum_item_links: {
        Args: {
          p_table: string
          p_location_id?: string | null
        }
        Returns: number
      }
      sum_lists: {
        Args: never
        Returns: Json
      }
      sync_clock_events: {
        Args: {
          p_events: Json
        }
        Returns: { event_id: string | null; status: string | null; conflict_status: string | null; error: string | null }[]
      }
      sync_offline_payment: {
        Args: {
          p_payment: Json
          p_items?: Json
        }
        Returns: Json
      }
      sync_offline_ticket_action_event: {
        Args: {
          p_event: Json
        }
        Returns: undefined
      }
      update_location_ticket_action_policy: {
        Args: {
          p_location_id: string
          p_require_bill_reprint_override?: boolean | null
          p_require_ticket_print_override?: boolean | null
          p_require_add_items_override?: boolean | null
          p_pin?: string | null
        }
        Returns: Database['public']['Tables']['location_ticket_action_policies']['Row']
      }
      update_overdue_expenses: {
        Args: never
        Returns: undefined
      }
    }
    Enums: Record<never, never>
    CompositeTypes: Record<never, never>
  }
}
